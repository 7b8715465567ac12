import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { type QueryState, Waiting } from '@/components/ui/list/QueryView'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePalette } from '@/hooks/theme/usePalette'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { Ticket, TicketStatus } from '@/types/ticket'

import { canAccessTicket } from '../board/rules'
import { useViewer } from '../board/useViewer'
import { isDayHeader, processSectionedData } from './day-sections'
import { orderTitle } from './order-texts'

interface OrderListProps {
  query: QueryState<Ticket[]>
  status: TicketStatus
  onOpen: (order: Ticket) => void
}

export function OrderList({ query, status, onOpen }: OrderListProps) {
  const money = useCurrencyFormatter()
  const { modalMutedSurface } = usePalette()
  const viewer = useViewer()
  if (query.isPending) return <Waiting text="Loading orders..." />

  const rows = processSectionedData(query.data?.filter((order) => canAccessTicket(order, viewer)) ?? [])
  return (
    <QueryList
      query={query}
      rows={rows}
      keyOf={({ id }) => id}
      getItemType={(row) => (isDayHeader(row) ? 'day' : 'order')}
      stickyHeaderIndices={rows.flatMap((row, index) => (isDayHeader(row) ? [index] : []))}
      empty={{
        iconName: 'receipt-outline',
        title: `There are no ${status} orders`,
        subtitle: `Looks like you don't have any ${status} orders yet.\nWhen you do, they will show up here.`,
      }}
      renderRow={(row) =>
        isDayHeader(row) ? (
          <Row padding="lg" style={{ backgroundColor: modalMutedSurface }}>
            <Label accessibilityRole="header" kind="strong" fill>
              {row.title}
            </Label>
            <Label kind="strong" figure>{`TOTAL: ${money(row.total)}`}</Label>
          </Row>
        ) : (
          <SettingRow title={orderTitle(row)} value={money(row.total_amount)} onPress={() => onOpen(row)} />
        )
      }
    />
  )
}
