import { toggled } from '@/components/ui/form/choice'
import { useOpenOrdersForMember, useTicketsOnDevice } from '@/hooks/queries/useTickets'
import { useFreshState } from '@/hooks/useFreshState'
import { isOrderOf } from '@/services/domain/ticket-service/records'

const NONE: readonly string[] = []
const START = { untickedIds: NONE, handedOverIds: NONE }

/** A member's open orders and which of them are ticked: all but those that were unticked, however often they are read. */
export function useOrderSelection(giverId: string | null) {
  const query = useOpenOrdersForMember(giverId)
  const [{ untickedIds, handedOverIds }, change] = useFreshState(giverId, START)

  // What is cached from an earlier time may be somebody else's by now.
  const isWaiting = query.isFetching && !query.isFetchedAfterMount
  // Over a dead line the answer takes 20 seconds.
  const ticketsHere = useTicketsOnDevice('active', null, isWaiting).data
  const known = isWaiting ? ticketsHere?.filter(isOrderOf(giverId)) : query.data
  // Until the list is read again it still holds those that were handed over, and another try must not move them again.
  const orders = (known ?? []).filter(({ id }) => !handedOverIds.includes(id))
  const listedIds = orders.map(({ id }) => id)
  const selectedIds = listedIds.filter((id) => !untickedIds.includes(id))
  const isAllSelected = selectedIds.length === listedIds.length

  return {
    query,
    isWaiting,
    orders,
    selectedIds,
    isAllSelected,
    toggle: (id: string) =>
      change((previous) => ({ ...previous, untickedIds: toggled(previous.untickedIds, id) })),
    toggleAll: () => change((previous) => ({ ...previous, untickedIds: isAllSelected ? listedIds : NONE })),
    noteHandedOver: (ids: readonly string[]) =>
      change((previous) => ({ ...previous, handedOverIds: [...previous.handedOverIds, ...ids] })),
  }
}
