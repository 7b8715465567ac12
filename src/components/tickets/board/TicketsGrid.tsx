import { useState } from 'react'
import { StyleSheet } from 'react-native'

import { Column, Row } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useIsOnline } from '@/hooks/useIsOnline'
import type { OnlineOrder } from '@/types/online-order'

import { OnlineOrderCard } from '../online/OnlineOrderCard'
import { TicketCard } from './TicketCard'
import type { BoardEntry, TicketBoard } from './useTicketBoard'

const MAX_COLUMNS = 3
const MIN_COLUMN_WIDTH = 260
const EMPTY = {
  open: 'No open tickets',
  completed: 'No completed tickets',
  online_orders: 'No online orders',
}
const OFFLINE_HINT = 'You are offline. Only tickets that this device knows are shown.'
const FILTER_HINT = 'Others may be hidden by a choice in the menu, or by the departments in the settings.'

/** The last row is filled up with empty slots. */
const toRows = (entries: BoardEntry[], columns: number) =>
  Array.from({ length: Math.ceil(entries.length / columns) }, (_, row) =>
    Array.from({ length: columns }, (_, column) => entries[row * columns + column]),
  )

interface TicketsGridProps {
  board: TicketBoard
  onOpenOrder: (order: OnlineOrder) => void
}

export function TicketsGrid({ board, onOpenOrder }: TicketsGridProps) {
  const { segment, page, source } = board
  const isOnline = useIsOnline()
  const [fitting, setFitting] = useState(MAX_COLUMNS)
  const columns = useIsTablet() ? Math.min(Math.max(1, fitting), MAX_COLUMNS) : 1

  const cardOf = (entry: BoardEntry) =>
    'line_items' in entry ? (
      <OnlineOrderCard order={entry} onOpen={onOpenOrder} />
    ) : (
      <TicketCard ticket={entry} />
    )

  return (
    <Column
      fill
      onLayout={({ nativeEvent: { layout } }) => {
        // A tab that is not in front has no width.
        if (layout.width > 0) setFitting(Math.floor(layout.width / MIN_COLUMN_WIDTH))
      }}
    >
      <QueryList
        key={`${segment} ${page.currentPage}`}
        look="cards"
        query={source}
        isLocal={segment !== 'online_orders'}
        waitingText="Loading tickets..."
        empty={{
          iconName: 'receipt-outline',
          title: EMPTY[segment],
          subtitle: !isOnline ? OFFLINE_HINT : board.isFiltered ? FILTER_HINT : undefined,
        }}
        rows={toRows(page.entries, columns)}
        keyOf={([first]) => first?.id ?? ''}
        renderRow={(slots) => (
          <Row style={styles.row}>
            {slots.map((entry, slot) => (
              <Column key={entry?.id ?? slot} fill>
                {entry && cardOf(entry)}
              </Column>
            ))}
          </Row>
        )}
      />
    </Column>
  )
}

const styles = StyleSheet.create({ row: { alignItems: 'stretch' } })
