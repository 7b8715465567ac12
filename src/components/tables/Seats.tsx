import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'

export function Seats({ count }: { count: number }) {
  return (
    <Row gap="xs">
      <Icon name="people-outline" size={15} tone="muted" />
      <Label kind="caption" tone="muted" figure>
        {count}
      </Label>
    </Row>
  )
}
