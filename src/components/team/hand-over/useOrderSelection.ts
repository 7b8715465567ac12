import { useState } from 'react'

import { useOpenOrdersForMember } from '@/hooks/queries/useTickets'

const NONE: readonly string[] = []

/** A member's open orders and which of them are ticked: all, whenever the member or the orders are others. */
export function useOrderSelection(giverId: string | null) {
  const query = useOpenOrdersForMember(giverId)
  const [handed, setHanded] = useState({ giverId, ids: NONE })
  const [unticked, setUnticked] = useState({ key: '', ids: NONE })

  // What is cached from an earlier time may be somebody else's by now.
  const isWaiting = query.isFetching && !query.isFetchedAfterMount
  // Until the list is read again it still holds them, and another try must not move them again.
  if (handed.giverId !== giverId) setHanded({ giverId, ids: NONE })
  const handedIds = handed.ids
  const orders = isWaiting ? [] : (query.data ?? []).filter(({ id }) => !handedIds.includes(id))
  const listedIds = orders.map(({ id }) => id)

  // With those that were handed over: their leaving the list keeps the choice among the rest.
  const key = `${giverId}::${[...listedIds, ...handedIds].sort().join()}`
  if (unticked.key !== key) setUnticked({ key, ids: NONE })
  const untickedIds = unticked.ids
  const selectedIds = listedIds.filter((id) => !untickedIds.includes(id))
  const isAllSelected = selectedIds.length === listedIds.length
  const untick = (ids: readonly string[]) => setUnticked({ key, ids })

  return {
    query,
    isWaiting,
    orders,
    selectedIds,
    isAllSelected,
    toggle: (id: string) =>
      untick(untickedIds.includes(id) ? untickedIds.filter((other) => other !== id) : [...untickedIds, id]),
    toggleAll: () => untick(isAllSelected ? listedIds : NONE),
    noteHandedOver: (ids: readonly string[]) => setHanded({ giverId, ids: [...handedIds, ...ids] }),
  }
}
