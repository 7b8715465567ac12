import { StyleSheet } from 'react-native'

import { Label, type Tone } from '@/components/ui/Label'
import { settings } from '@/constants/settings'
import { openInAppBrowser } from '@/services/platform/device/links'

const openWebsite = () =>
  openInAppBrowser(settings.businessWebUrl).catch((error: unknown) =>
    console.error('The browser did not open:', error),
  )

/** Words of a sentence that open the business web site; plain text where there is none. */
export function WebsiteLink({ text, tone = 'primary' }: { text: string; tone?: Tone }) {
  if (!settings.businessWebUrl) return text
  return (
    <Label accessibilityRole="link" kind="caption" tone={tone} style={styles.link} onPress={openWebsite}>
      {text}
    </Label>
  )
}

const styles = StyleSheet.create({ link: { textDecorationLine: 'underline' } })
