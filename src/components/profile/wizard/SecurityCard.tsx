import { WebsiteLink } from '@/components/auth/WebsiteLink'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'

export function SecurityCard() {
  return (
    <Card>
      <Row gap="lg">
        <Icon name="shield-checkmark-outline" size={28} />
        <Column fill gap="xs">
          <Label kind="strong">Encrypted & Secure</Label>
          <Label kind="caption" tone="muted">
            Your information is protected. Read our <WebsiteLink text="Privacy Policy" tone="plain" />.
          </Label>
        </Column>
      </Row>
    </Card>
  )
}
