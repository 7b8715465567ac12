import { useEffect, useState } from 'react'
import { StyleSheet } from 'react-native'

import { PaymentMethodsModal } from '@/components/payments/PaymentMethodsModal'
import { ShiftHandOverModal } from '@/components/team/ShiftHandOverModal'
import { Row } from '@/components/ui/layout'
import { Screen } from '@/components/ui/screen/Screen'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useUnlistedTicket } from '@/hooks/queries/useTickets'
import { useCurrentTeamMember } from '@/store/useTeamStore'
import { useTicketStore } from '@/store/useTicketStore'
import type { PaymentContext } from '@/types/cart'
import type { OnlineOrder } from '@/types/online-order'

import { BoardHeader } from './board/BoardHeader'
import { Sidebar } from './board/Sidebar'
import { TicketsGrid } from './board/TicketsGrid'
import { useTicketBoard } from './board/useTicketBoard'
import { hideDetail } from './detail/selection'
import { StoreDialogs } from './detail/StoreDialogs'
import { TicketDetailPanel } from './detail/TicketDetailPanel'
import { useNewBadgeTimers } from './detail/useNewBadgeTimers'
import { OnlineOrderSheet } from './online/OnlineOrderSheet'

/** The sheets stay open while the list loads again: the network may come and go in the middle of a payment. */
export function TicketsScreen() {
  const board = useTicketBoard()
  const isTablet = useIsTablet()
  const [sidebarVisible, setSidebarVisible] = useState(false)
  const [sidebarPinned, setSidebarPinned] = useState(false)
  const [shiftHandOverVisible, setShiftHandOverVisible] = useState(false)
  const [selectedOnlineOrder, setSelectedOnlineOrder] = useState<OnlineOrder | null>(null)
  const listedOrder = board.onlineOrderList.find(({ id }) => id === selectedOnlineOrder?.id)
  // The opened order stays on the screen without a network, when there is no list. So its latest copy is stored here.
  if (listedOrder && listedOrder !== selectedOnlineOrder) setSelectedOnlineOrder(listedOrder)
  const [payment, setPayment] = useState<PaymentContext | null>(null)
  const isDocked = isTablet && sidebarPinned

  const selected = useTicketStore((store) =>
    store.ticketDetailVisible ? store.selectedTicketForDetail : null,
  )
  const listed =
    selected && [...board.openTickets, ...board.completedTickets].find(({ id }) => id === selected.id)
  const unlisted = useUnlistedTicket(selected && !listed ? selected.id : null).data
  const detailTicket = listed ?? unlisted ?? selected
  useNewBadgeTimers(selected)

  // The next operator may not be allowed to see what this one left open.
  const operatorId = useCurrentTeamMember()?.id
  useEffect(() => () => hideDetail(), [operatorId])

  const sidebar = {
    filters: board.filters,
    onFilter: board.setFilters,
    isPinned: sidebarPinned,
    onPin: setSidebarPinned,
    onHandOver: () => setShiftHandOverVisible(true),
    onClose: () => setSidebarVisible(false),
  }

  return (
    <Screen>
      <BoardHeader
        board={board}
        onMenu={() => (isDocked ? setSidebarPinned(false) : setSidebarVisible(true))}
      />
      <Row fill gap={0} style={styles.body}>
        {isDocked && <Sidebar isDocked {...sidebar} />}
        <TicketsGrid board={board} onOpenOrder={setSelectedOnlineOrder} />
      </Row>

      {sidebarVisible && <Sidebar {...sidebar} />}
      {detailTicket && (
        <TicketDetailPanel
          key={detailTicket.id}
          ticket={detailTicket}
          openTickets={board.openTickets}
          onRefresh={board.refreshAllLists}
          onCollect={setPayment}
        />
      )}
      {selectedOnlineOrder && (
        <OnlineOrderSheet
          order={selectedOnlineOrder}
          onRefresh={board.refreshAllLists}
          onClose={() => setSelectedOnlineOrder(null)}
        />
      )}
      {payment && <PaymentMethodsModal {...payment} onClose={() => setPayment(null)} />}
      <ShiftHandOverModal visible={shiftHandOverVisible} onClose={() => setShiftHandOverVisible(false)} />
      <StoreDialogs />
    </Screen>
  )
}

const styles = StyleSheet.create({ body: { alignItems: 'stretch' } })
