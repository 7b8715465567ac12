import { ADMIN_APP, DEFAULT_CHANNEL, THIS_APP } from '@/constants/notifications'
import { showNotification } from '@/services/platform/device/notifications'
import { useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'
import type { NotificationCategory, NotificationData } from '@/types/notifications'
import { withTimeLimit } from '@/utils/time'

import { configureChannel } from './channels'
import { ensurePermission } from './permission'
import { countItems, type ReceivedOrder, summarizeOrder } from './summaries'
import { persistUserNotification } from './user-notification-service'

export interface AppNotificationRequest {
  category: NotificationCategory
  /** One event always has the same. */
  eventKey: string
  title: string
  body: string
  data?: NotificationData
  channelId?: string
  sourceApp?: string
}

const NO_REPEAT_MS = 300_000
/** The staff must hear of an order also when the backend is slow: the feed's write then ends by itself. */
const FEED_WAIT_MS = 2000

/** Both by event key. */
const shownAt = new Map<string, number>()
const beingShown = new Set<string>()

const isWanted = (category: NotificationCategory) =>
  category === 'system.info' ||
  useNotificationSettingsStore.getState().categoryPreferences[category] !== false

function isRepeat(eventKey: string): boolean {
  for (const [key, time] of shownAt) if (Date.now() - time > NO_REPEAT_MS) shownAt.delete(key)
  return shownAt.has(eventKey) || beingShown.has(eventKey)
}

async function showOnce({ category, eventKey, title, body, data, channelId }: AppNotificationRequest) {
  if (isRepeat(eventKey)) return false
  beingShown.add(eventKey)
  try {
    if (!(await ensurePermission())) return false
    const channel = await configureChannel(channelId ?? DEFAULT_CHANNEL)
    await showNotification({ title, body, data: { category, eventKey, ...data } }, channel)
    shownAt.set(eventKey, Date.now())
    return true
  } finally {
    beingShown.delete(eventKey)
  }
}

/**
 * Records the event in the activity feed, and answers whether this device showed it too. It never throws, but may
 * last as long as the user leaves the permission prompt unanswered: let no other work wait for it.
 */
export async function dispatchAppNotification(request: AppNotificationRequest): Promise<boolean> {
  const { sourceApp = THIS_APP, category, eventKey, title, body: message, data: payload } = request
  try {
    const recorded = persistUserNotification({ sourceApp, category, eventKey, title, message, payload })
    await withTimeLimit(recorded, FEED_WAIT_MS, () => undefined)
    return isWanted(category) && (await showOnce(request))
  } catch (error) {
    console.warn('[AppNotificationService] Failed to dispatch notification', error)
    return false
  }
}

interface ReceivedTicket {
  ticketId: string
  ticketName: string
  itemCount: number
  source: 'online-order' | 'saved-ticket'
}

export const notifyTicketReceived = ({ ticketId, ticketName, itemCount, source }: ReceivedTicket) =>
  dispatchAppNotification({
    category: 'ticket.received',
    eventKey: `ticket:${ticketId}`,
    title: 'New ticket received',
    body: countItems(ticketName, itemCount),
    data: { ticketId, source },
    channelId: 'ticket-received',
  })

export const notifyOnlineOrderReceived = (order: ReceivedOrder) =>
  dispatchAppNotification({
    category: 'online-order.received',
    eventKey: `online-order:${order.orderId}`,
    title: 'New online order',
    body: summarizeOrder(order),
    data: { orderId: order.orderId, items: order.items },
    channelId: 'online-order-received',
  })

interface ReceivedBroadcast {
  notificationId: string
  title: string
  message: string
  category?: string | null
}

export const notifyAdminBroadcast = ({ notificationId, title, message, category }: ReceivedBroadcast) =>
  dispatchAppNotification({
    category: 'system.info',
    eventKey: `admin-broadcast:${notificationId}`,
    title,
    body: message,
    data: { notificationId, source: 'super-admin', category: category || 'information' },
    channelId: 'admin-broadcast',
    sourceApp: ADMIN_APP,
  })
