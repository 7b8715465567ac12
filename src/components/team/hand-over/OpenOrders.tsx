import { Button } from '@/components/ui/Button'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Label } from '@/components/ui/Label'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Section } from '@/components/ui/screen/Section'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { formatTicketCodeForDisplay } from '@/services/domain/ticket-service/ticket-code'

import { counted } from './texts'
import type { useOrderSelection } from './useOrderSelection'

export function OpenOrders({ selection }: { selection: ReturnType<typeof useOrderSelection> }) {
  const { query, isWaiting, orders, selectedIds, isAllSelected, toggle, toggleAll } = selection
  const formatCurrency = useCurrencyFormatter()
  const title = `Open orders (${orders.length})`

  if (orders.length === 0) {
    return (
      <Section title={title}>
        {isWaiting ? (
          <Waiting />
        ) : query.isError ? (
          <LoadFailed error={query.error} onRetry={query.refetch} />
        ) : (
          <Label tone="muted">No open orders to hand over.</Label>
        )}
      </Section>
    )
  }

  const all = (
    <Button compact variant="text" label={isAllSelected ? 'Clear all' : 'Select all'} onPress={toggleAll} />
  )
  return (
    <Section rows title={title} action={all}>
      {orders.map(({ id, ticket_name, ticket_code, itemCount, total_amount }) => (
        <CheckRow
          key={id}
          title={ticket_name || (ticket_code ? formatTicketCodeForDisplay(ticket_code) : 'Ticket')}
          subtitle={itemCount === undefined ? null : counted(itemCount, 'item')}
          value={formatCurrency(total_amount)}
          isChecked={selectedIds.includes(id)}
          onPress={() => toggle(id)}
        />
      ))}
    </Section>
  )
}
