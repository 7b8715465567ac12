/*
 * Shows a ticket's name, at most two lines long and selectable, under a small caption in a card.
 */
import { Label } from '@/components/ui/Label'
import { Card } from '@/components/ui/layout'

export const TicketNameCard = ({ caption, name }: { caption: string; name: string }) => (
  <Card gap={0} padding="md">
    <Label kind="overline" tone="muted">
      {caption}
    </Label>
    <Label kind="heading" selectable numberOfLines={2}>
      {name}
    </Label>
  </Card>
)
