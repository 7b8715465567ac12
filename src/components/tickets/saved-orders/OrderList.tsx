import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePalette } from '@/hooks/theme/usePalette'
import type { useSavedOrders } from '@/hooks/queries/useSavedOrders'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { Ticket, TicketStatus } from '@/types/ticket'

import { isDayHeader, processSectionedData } from './day-sections'
import { orderTitle } from './order-texts'

const ONLY_KNOWN = 'You are offline. Only orders that this device knows are shown.'

interface OrderListProps {
  query: ReturnType<typeof useSavedOrders>
  status: TicketStatus
  onOpen: (order: Ticket) => void
}

export function OrderList({ query, status, onOpen }: OrderListProps) {
  const money = useCurrencyFormatter()
  const { modalMutedSurface } = usePalette()
  if (query.isPending) return <Waiting text="Loading orders..." />

  const rows = processSectionedData(query.data ?? [])
  return (
    <>
      {query.isFromDevice && rows.length > 0 && (
        <Column padding="sm">
          <Notice tone="warning" icon="cloud-offline-outline" text={ONLY_KNOWN} />
        </Column>
      )}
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
        footer={query.isFetchingNextPage ? <Waiting text="Loading more orders..." /> : null}
        onEndReached={query.loadMore}
      />
    </>
  )
}
