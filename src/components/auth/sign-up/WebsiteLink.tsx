import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { settings } from '@/constants/settings'
import { openInAppBrowser } from '@/services/platform/device/links'

const openWebsite = () =>
  openInAppBrowser(settings.businessWebUrl).catch((error: unknown) =>
    console.error('The browser did not open:', error),
  )

/** Words of a sentence that open the business web site; plain text where there is none. */
export function WebsiteLink({ text }: { text: string }) {
  if (!settings.businessWebUrl) return text
  return (
    <Label accessibilityRole="link" kind="caption" tone="primary" style={styles.link} onPress={openWebsite}>
      {text}
    </Label>
  )
}

const styles = StyleSheet.create({ link: { textDecorationLine: 'underline' } })
