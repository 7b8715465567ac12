import { StyleSheet } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { settings } from '@/constants/settings'
import { openInAppBrowser } from '@/services/platform/device/links'

const openPrivacyPolicy = () =>
  void openInAppBrowser(settings.businessWebUrl).catch((error) =>
    console.error('The browser did not open:', error),
  )

export function SecurityCard() {
  return (
    <Card>
      <Row gap="lg">
        <Icon name="shield-checkmark-outline" size={28} />
        <Column fill gap="xs">
          <Label kind="strong">Encrypted & Secure</Label>
          <Label kind="caption" tone="muted">
            Your information is protected. Read our{' '}
            {settings.businessWebUrl ? (
              <Label kind="caption" role="link" onPress={openPrivacyPolicy} style={styles.link}>
                Privacy Policy
              </Label>
            ) : (
              'Privacy Policy'
            )}
            .
          </Label>
        </Column>
      </Row>
    </Card>
  )
}

const styles = StyleSheet.create({ link: { textDecorationLine: 'underline' } })
