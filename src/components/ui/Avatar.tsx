import { useState } from 'react'
import { Image, StyleSheet, View } from 'react-native'

import { RADIUS } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { inkOn } from '@/utils/contrast'

import type { GlyphName } from './glyph'
import { Icon } from './Icon'
import { Label } from './Label'

interface AvatarProps {
  name: string
  /** In place of the first letters of the name's first two words. */
  initials?: string
  /** In place of initials. */
  icon?: GlyphName
  imageUrl?: string | null
  color?: string | null
  size?: number
  /** People are round, things square. */
  square?: boolean
}

const initialsOf = (name: string) =>
  name
    .trim()
    .split(/\s+/, 2)
    .map((word) => [...word][0] ?? '')
    .join('')
    .toUpperCase()

/** A picture, or initials while there is none that loads. */
export function Avatar({
  name,
  initials = initialsOf(name),
  icon,
  imageUrl,
  color,
  size = 40,
  square,
}: AvatarProps) {
  const { primary } = usePalette()
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null)
  const ink = color ? inkOn(color) : 'primary'
  const frame = { width: size, height: size, borderRadius: square ? RADIUS.sm : size / 2 }
  return (
    <View aria-hidden style={[styles.frame, frame, { backgroundColor: color ?? `${primary}1f` }]}>
      {imageUrl && imageUrl !== brokenUrl ? (
        <Image source={{ uri: imageUrl }} onError={() => setBrokenUrl(imageUrl)} style={frame} />
      ) : icon ? (
        <Icon name={icon} size={size / 2} tone={ink} />
      ) : (
        <Label kind="strong" tone={ink} style={{ fontSize: size * 0.38, lineHeight: size * 0.5 }}>
          {initials}
        </Label>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  frame: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
})
