import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'

import { useIsOnline } from '@/hooks/useIsOnline'
import { createOnlineOrderIntake } from '@/services/app/online-order-intake'
import { showToast } from '@/services/domain/app-functions'
import { onlineOrderService } from '@/services/domain/online-order-service'
import { dispatchAppNotification } from '@/services/notifications/app-notification-service'
import { followChanges } from '@/services/platform/change-feed'
import { mayBeOnline } from '@/services/platform/online'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useCurrentTeamMember } from '@/store/useTeamStore'
import type { OnlineOrder, OnlineOrderFilter, OnlineOrderStatus } from '@/types/online-order'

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

/** Live, and read again every 30 seconds. Offline it holds no orders. */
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
    // Reset, not removed: the list's other holders would go on watching an entry that no refresh reaches.
    void queryClient.resetQueries({ queryKey: keys.list(locationId) })
    if (!online) queryClient.setQueryData([...keys.list(locationId), dateFrom, dateTo], [])
  }, [online, locationId, dateFrom, dateTo])

  useEffect(() => {
    if (!ownerId) return
    return followChanges({
      name: `pos-online-orders-${ownerId}-${locationId ?? 'all'}`,
      tables: [{ table: 'menu_order_inquiries', filter: `business_owner_id=eq.${ownerId}` }],
      onBurst: () => queryClient.invalidateQueries({ queryKey: keys.list(locationId) }),
    })
  }, [ownerId, locationId])

  return query
}

export function useUpdateOnlineOrderStatus() {
  const { locationId } = useOrderScope()
  return useWrite({
    write: ({ id, status, seen }: { id: string } & Record<'status' | 'seen', OnlineOrderStatus>) =>
      onlineOrderService.updateOnlineOrderStatus(id, status, seen),
    isRepeatable: true,
    refresh: [keys.list(locationId)],
  })
}

export function useConvertOnlineOrderToTicket() {
  const { ownerId, locationId, memberId } = useOrderScope()
  return useWrite({
    write: async (order: OnlineOrder) =>
      onlineOrderService.convertOnlineOrderToTicket(order, {
        businessOwnerId: required(ownerId),
        locationId,
        createdBy: memberId,
        assignedTo: memberId,
      }),
    isRepeatable: true,
    refresh: STALE_AFTER_CONVERSION,
  })
}

/** A toast for whoever is at the register, and a notification that stays. An alert would hold up the sale in hand. */
function tellStaff(eventKey: string, title: string, body: string) {
  showToast(`${title}. ${body}`, true)
  const channel = { category: 'online-order.received', channelId: 'online-order-received' } as const
  void dispatchAppNotification({ ...channel, eventKey, title, body })
}

const createIntake = () =>
  createOnlineOrderIntake({
    onConverted() {
      for (const queryKey of STALE_AFTER_CONVERSION) void queryClient.invalidateQueries({ queryKey })
    },
    onPrintFailed: ({ id, customer_name }) =>
      tellStaff(
        `online-order-not-printed:${id}`,
        'Online order not printed',
        `Tell the kitchen of the order of ${customer_name}.`,
      ),
    onPaymentFailed: ({ id, customer_name }) =>
      tellStaff(
        `online-order-not-paid:${id}`,
        'Online order not paid',
        `The payment of ${customer_name} has failed. The order waits in Online Orders.`,
      ),
    onItemsMissing: ({ id, customer_name }) =>
      tellStaff(
        `online-order-not-accepted:${id}`,
        'Online order not accepted',
        `${customer_name} has ordered what is not sold any more. The order waits in Online Orders.`,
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
