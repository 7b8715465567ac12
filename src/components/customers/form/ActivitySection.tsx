/*
 * Shows a customer's points, visits and spending as tiles above the recent purchases. One query
 * feeds both parts: the tiles wait until it has data, while `PurchaseList` receives the whole
 * query and so also speaks for loading and failure.
 */
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { useCustomerActivity } from '@/hooks/queries/useCustomers'

import { methodNameOf } from '../customer-texts'
import { PurchaseList } from '../PurchaseList'

/**
 * Groups the digits by the device's locale and adds no currency: in US English, 12500 reads
 * 12,500.
 */
const grouped = (amount: number) => amount.toLocaleString()

export function ActivitySection({ customerId }: { customerId: string }) {
  const query = useCustomerActivity(customerId)
  const activity = query.data
  return (
    <Section title="Customer activity">
      {activity && (
        <>
          <Row>
            <Tile
              name="Loyalty points"
              value={activity.loyaltyPoints}
              note={activity.loyaltyTierName ?? 'No tier'}
            />
            <Tile name="Visits" value={activity.totalVisits} />
          </Row>
          <Row>
            <Tile name="Total spent" value={grouped(activity.totalSpent)} />
            <Tile name="Purchases" value={activity.purchaseCount} />
          </Row>
        </>
      )}
      <PurchaseList
        title="Recent purchase history"
        query={query}
        none="No purchases yet."
        describe={(purchase) =>
          `${methodNameOf(purchase)} · ${purchase.payment_status ?? 'unknown'} · ${purchase.item_count} items`
        }
        formatAmount={grouped}
      />
    </Section>
  )
}

/**
 * A tile with a `note` is taller than one without. Stretching gives the tiles of a row the same
 * height all the same.
 */
const Tile = ({ name, value, note }: { name: string; value: string | number; note?: string }) => (
  <Card fill gap={0} padding="md" style={{ alignSelf: 'stretch' }}>
    <Label kind="caption" tone="muted">
      {name}
    </Label>
    <Label kind="heading" figure>
      {value}
    </Label>
    {note ? <Label kind="caption">{note}</Label> : null}
  </Card>
)
