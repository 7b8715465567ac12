import { StyleSheet, View } from 'react-native'

import { Chips } from '@/components/ui/Chips'
import { Segments } from '@/components/ui/form/Segments'
import { IconButton } from '@/components/ui/IconButton'
import { Column, Divider, Row } from '@/components/ui/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { TicketSegment } from '@/store/tickets/state'

import type { TicketBoard } from './useTicketBoard'

export function BoardHeader({ board, onMenu }: { board: TicketBoard; onMenu: () => void }) {
  const isTablet = useIsTablet()
  const { totalPages, currentPage } = board.page
  const pages = Array.from({ length: totalPages }, (_, index) => ({
    value: index + 1,
    label: `${index + 1}`,
  }))
  const segments = (
    <Segments<TicketSegment>
      choices={[
        { value: 'open', label: `${board.openTickets.length} Open` },
        { value: 'completed', label: 'Completed' },
        {
          value: 'online_orders',
          label: `${board.onlineOrderList.length} ${isTablet ? 'Online Orders' : 'Online'}`,
        },
      ]}
      value={board.segment}
      onChange={board.setSegment}
    />
  )

  return (
    <>
      <Column gap="sm" padding="md">
        <Row>
          <Row gap="sm" fill={isTablet}>
            <IconButton icon="menu" label="Tickets Menu" onPress={onMenu} />
            <IconButton icon="refresh" label="Refresh tickets" onPress={board.refreshAllLists} />
          </Row>
          {isTablet && <View style={styles.segments}>{segments}</View>}
          <Column fill>
            <View style={styles.pages}>
              <Chips choices={pages} value={currentPage} onChange={board.setPage} />
            </View>
          </Column>
        </Row>
        {!isTablet && segments}
      </Column>
      <Divider />
    </>
  )
}

const styles = StyleSheet.create({
  segments: { width: 420 },
  pages: { maxWidth: '100%', alignSelf: 'flex-end' },
})
