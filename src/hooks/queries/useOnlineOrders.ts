import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'

import { useIsOnline } from '@/hooks/useIsOnline'
import { createOnlineOrderIntake, printConversion } from '@/services/app/online-order-intake'
import { showToast } from '@/services/domain/app-functions'
import { OnlineOrderMovedOn, onlineOrderService, whenPlaced } from '@/services/domain/online-order-service'
import { isClaimedHere } from '@/services/domain/online-order-service/claims'
import { forgetOnlineOrders } from '@/services/domain/online-order-service/orders'
import { dispatchAppNotification } from '@/services/notifications/app-notification-service'
import { followChanges } from '@/services/platform/change-feed'
import { mayBeOnline } from '@/services/platform/online'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useLocationStore } from '@/store/useLocationStore'
import { useCurrentTeamMember } from '@/store/useTeamStore'
import type { OnlineOrder, OnlineOrderFilter, OnlineOrderStatus } from '@/types/online-order'
import { placeNameOf } from '@/utils/location-names'

import { useCatalogScope } from './catalog-list'
import { useWrite } from './useWrite'

const { onlineOrders: keys, tickets } = queryKeys

const STALE_AFTER_CONVERSION = [keys.all(), tickets.byStatus('active'), tickets.byStatus('completed')]

function useOrderScope() {
  const { userId, locationId } = useCatalogScope()
  const member = useCurrentTeamMember()
  return {
    ownerId: member?.business_owner_id ?? userId,
    locationId,
    memberId: member?.id,
    memberName: member?.preferred_name,
  }
}

function required(ownerId: string | undefined): string {
  if (!ownerId) throw new Error('Business owner scope unavailable')
  return ownerId
}

/** Live, and read again every 30 seconds. Offline the list is empty. */
export function useOnlineOrders({ dateFrom = null, dateTo = null }: OnlineOrderFilter = {}) {
  const { ownerId, locationId } = useOrderScope()
  const online = useIsOnline()
  const query = useQuery({
    ...queryConfigs.realtime,
    queryKey: [...keys.list(locationId), dateFrom, dateTo],
    queryFn: async (): Promise<OnlineOrder[]> => {
      const owner = required(ownerId)
      return (await mayBeOnline())
        ? onlineOrderService.getOnlineOrders(owner, locationId, { dateFrom, dateTo })
        : []
    },
    enabled: Boolean(ownerId) && online,
  })

  const wasOnline = useRef(online)
  useEffect(() => {
    if (wasOnline.current === online) return
    wasOnline.current = online
    // Reset, not removed: other screens would go on watching the removed list, which no refresh reaches.
    void queryClient.resetQueries({ queryKey: keys.list(locationId) })
    if (!online) queryClient.setQueryData([...keys.list(locationId), dateFrom, dateTo], [])
  }, [online, locationId, dateFrom, dateTo])

  useEffect(() => {
    if (!ownerId) return
    return followChanges({
      name: `pos-online-orders-${ownerId}-${locationId ?? 'all'}`,
      tables: [{ table: 'menu_order_inquiries', filter: `business_owner_id=eq.${ownerId}` }],
      onBurst({ changes }) {
        if (changes.some(({ eventType }) => eventType === 'DELETE')) forgetOnlineOrders()
        return queryClient.invalidateQueries({ queryKey: keys.list(locationId) })
      },
    })
  }, [ownerId, locationId])

  return query
}

/** Shows an order's new status at once, before the lists are read again. */
const showStatus = (id: string, status: OnlineOrderStatus) =>
  queryClient.setQueriesData<OnlineOrder[]>({ queryKey: keys.lists() }, (orders) =>
    orders?.map((order) => (order.id === id ? { ...order, status } : order)),
  )

export function useUpdateOnlineOrderStatus() {
  const { locationId } = useOrderScope()
  return useWrite({
    write: ({ id, status, seen }: { id: string } & Record<'status' | 'seen', OnlineOrderStatus>) =>
      onlineOrderService.updateOnlineOrderStatus(id, status, seen).catch((error) => {
        if (error instanceof OnlineOrderMovedOn) showStatus(id, error.status)
        throw error
      }),
    isRepeatable: true,
    onDone: (_, { id, status }) => showStatus(id, status),
    refresh: [keys.list(locationId)],
  })
}

/** A toast for whoever is at the register, and a notification that stays. An alert would interrupt a sale. */
const tellStaff =
  (event: string, outcome: string, describe: (order: OnlineOrder) => string) => (order: OnlineOrder) => {
    const title = `Online order ${outcome}`
    const body = [describe(order), whenPlaced(order)].filter(Boolean).join(' ')
    showToast(`${title}. ${body}`, true)
    const channel = { category: 'online-order.received', channelId: 'online-order-received' } as const
    void dispatchAppNotification({ ...channel, eventKey: `online-order-${event}:${order.id}`, title, body })
  }

const tellNotPrinted = tellStaff(
  'not-printed',
  'not printed',
  ({ customer_name }) => `Tell the kitchen of the order of ${customer_name}.`,
)

export function useConvertOnlineOrderToTicket() {
  const { ownerId, locationId, memberId, memberName } = useOrderScope()
  return useWrite({
    async write(order: OnlineOrder) {
      const isNewToKitchen = order.status !== 'FULFILLED' || isClaimedHere(order)
      const conversion = await onlineOrderService.convertOnlineOrderToTicket(order, {
        businessOwnerId: required(ownerId),
        locationId,
        createdBy: memberId,
        assignedTo: memberId,
      })
      return { ...conversion, isForKitchen: isNewToKitchen && !conversion.alreadyConverted }
    },
    isRepeatable: true,
    // No register prints an order by itself once it is converted, nor one that several locations sell: print it here.
    async onDone({ isForKitchen, ...conversion }, order) {
      if (!isForKitchen) return
      if (!(await printConversion(conversion, memberName))) tellNotPrinted(order)
    },
    refresh: STALE_AFTER_CONVERSION,
    // Another register has it, or it was cancelled.
    onFailed: () => void queryClient.invalidateQueries({ queryKey: keys.all() }),
  })
}

function listSellers({ sold_at }: OnlineOrder): string {
  const { locations } = useLocationStore.getState()
  const sellers = locations.filter(({ id }) => sold_at.includes(id))
  return sellers.map((location) => placeNameOf(location, locations)).join(' and ')
}

const createIntake = () =>
  createOnlineOrderIntake({
    onConverted() {
      for (const queryKey of STALE_AFTER_CONVERSION) void queryClient.invalidateQueries({ queryKey })
    },
    onPrintFailed: tellNotPrinted,
    onPaymentFailed: tellStaff(
      'not-paid',
      'not paid',
      ({ customer_name }) => `The payment of ${customer_name} has failed. The order waits in Online Orders.`,
    ),
    onItemsMissing: tellStaff(
      'not-accepted',
      'not accepted',
      ({ customer_name }) =>
        `${customer_name} has ordered what is not sold any more. The order waits in Online Orders.`,
    ),
    onSoldElsewhere: tellStaff(
      'of-several',
      'of several locations',
      (order) =>
        `${order.customer_name} has ordered from ${listSellers(order)}. Agree on who takes it: the order waits in Online Orders.`,
    ),
  })

interface AutoPrintOptions {
  /** Undefined until the list is loaded. */
  onlineOrders: readonly OnlineOrder[] | undefined
  enabled?: boolean
}

/** Turns each new order into a sale and prints it for the kitchen, unless another register is quicker. */
export function useAutoPrintOnlineOrders({ onlineOrders, enabled = true }: AutoPrintOptions): void {
  const { ownerId, locationId, memberId, memberName } = useOrderScope()
  const [intake] = useState(createIntake)

  useEffect(() => {
    if (!enabled || !ownerId || !onlineOrders) return
    void intake.take(onlineOrders, {
      businessOwnerId: ownerId,
      locationId,
      createdBy: memberId,
      assignedTo: memberId,
      teamMemberName: memberName,
    })
    return intake.pause
  }, [intake, onlineOrders, enabled, ownerId, locationId, memberId, memberName])
}
