import { useState } from 'react'
import { Image, StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { settings } from '@/constants/settings'
import { canDrawFlagEmoji } from '@/services/platform/device/emoji'

/** The two letters of a country's code, taken from this alphabet, are drawn as its flag. */
const REGIONAL_A = 0x1f1e6

const emojiOf = (code: string) =>
  String.fromCodePoint(...[...code].map((letter) => REGIONAL_A + letter.charCodeAt(0) - 'A'.charCodeAt(0)))

/** The flag host's picture; without a host, or a picture from it, the device's own, or else the code. */
export function Flag({ code }: { code: string }) {
  const [brokenUri, setBrokenUri] = useState<string | null>(null)
  const uri = settings.flagImageUrl && `${settings.flagImageUrl}/32x24/${code.toLowerCase()}.png`
  if (uri && uri !== brokenUri) {
    return <Image aria-hidden source={{ uri }} onError={() => setBrokenUri(uri)} style={styles.picture} />
  }
  const isEmoji = canDrawFlagEmoji()
  return (
    <Label aria-hidden center figure kind={isEmoji ? 'title' : 'overline'} style={styles.emoji}>
      {isEmoji ? emojiOf(code) : code}
    </Label>
  )
}

const styles = StyleSheet.create({ picture: { width: 32, height: 24 }, emoji: { minWidth: 32 } })
