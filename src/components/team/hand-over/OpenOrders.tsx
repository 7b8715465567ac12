/*
 * Lists a member's open orders with a tick on each. Ticks and orders belong to the selection that
 * is passed in, and each press goes back to it. Without orders it tells three cases apart: read
 * and empty, still waiting, and not to be had.
 */
import { TicketCheckRow } from '@/components/tickets/TicketCheckRow'
import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Section } from '@/components/ui/screen/Section'
import { useIsOnline } from '@/hooks/useIsOnline'
import { formatTicketCodeForDisplay } from '@/services/domain/ticket-service/ticket-code'
import { counted } from '@/utils/counted'

import type { useOrderSelection } from './useOrderSelection'

export function OpenOrders({ selection }: { selection: ReturnType<typeof useOrderSelection> }) {
  const { query, isWaiting, orders, selectedIds, isAllSelected, toggle, toggleAll } = selection
  const isOnline = useIsOnline()

  // Orders that are there win over the state of the query: they stay on the screen when a later
  // read fails or the line is gone.
  if (orders.length === 0) {
    // No "0" before the orders are read: it would make somebody skip the hand-over.
    const isRead = isOnline && !isWaiting && !query.isError
    // Offline and no longer waiting ends in `LoadFailed` even without an error, because an empty
    // list proves nothing then.
    return (
      <Section title={isRead ? 'Open orders (0)' : 'Open orders'}>
        {isRead ? (
          <Label tone="muted">No open orders to hand over.</Label>
        ) : isWaiting ? (
          <Waiting />
        ) : (
          <LoadFailed error={query.error} onRetry={query.refetch} />
        )}
      </Section>
    )
  }

  const all = (
    <Button compact variant="text" label={isAllSelected ? 'Clear all' : 'Select all'} onPress={toggleAll} />
  )
  // The title counts the listed orders, ticked or not.
  return (
    <Section rows title={`Open orders (${orders.length})`} action={all}>
      {orders.map((order) => (
        <TicketCheckRow
          key={order.id}
          title={
            order.ticket_name ||
            (order.ticket_code ? formatTicketCodeForDisplay(order.ticket_code) : 'Ticket')
          }
          subtitle={order.itemCount === undefined ? null : counted(order.itemCount, 'item')}
          ticket={order}
          isChecked={selectedIds.includes(order.id)}
          onPress={() => toggle(order.id)}
        />
      ))}
    </Section>
  )
}
