/*
 * Renders the recent purchases of a customer's activity query as rows, or a single notice, text or
 * waiting sign when there are no rows. It fetches nothing itself: the caller passes in the query
 * and the functions that word each row and its amount.
 */
import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { type QueryState, Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { CustomerActivity, CustomerPurchase } from '@/services/domain/customer-service/activity'

interface PurchaseListProps {
  title: string
  query: QueryState<CustomerActivity>
  /** What is said when there are none. */
  none: string
  limit?: number
  describe: (purchase: CustomerPurchase) => string
  formatAmount: (amount: number) => string
}

export function PurchaseList({ title, query, none, limit, describe, formatAmount }: PurchaseListProps) {
  // Stays undefined until the query has data. Without a `limit`, `slice(0, undefined)` keeps the
  // whole list.
  const purchases = query.data?.recentPurchases.slice(0, limit)
  // True both without data and for an empty list. An error is looked at first, so a failed query
  // never shows the `none` text. Purchases that are already loaded stay on screen when a later
  // refetch fails, because `isError` is read only in this branch.
  if (!purchases?.length) {
    return (
      <Section title={title}>
        {query.isError ? (
          <Notice tone="warning" text="Could not load this customer's points and purchases.">
            <Button compact variant="text" label="Try Again" onPress={query.refetch} />
          </Notice>
        ) : purchases ? (
          <Label tone="muted">{none}</Label>
        ) : (
          <Waiting />
        )}
      </Section>
    )
  }
  return (
    <Section title={title} rows>
      {purchases.map((purchase) => (
        <SettingRow
          key={purchase.id}
          title={purchase.reference}
          subtitle={describe(purchase)}
          trailing={
            <Column gap={0} style={{ alignItems: 'flex-end' }}>
              <Label kind="strong" figure>
                {formatAmount(purchase.amount)}
              </Label>
              <Label kind="caption" tone="muted" figure>
                {new Date(purchase.created_at).toLocaleDateString()}
              </Label>
            </Column>
          }
        />
      ))}
    </Section>
  )
}
