/*
 * Plays the arrival of online orders at a driven register. A printer is assigned first, then the
 * orders go through the app's own intake, and the answer holds the texts of the notifications
 * shown and one list of complaints. The failure listeners and the console's warnings and errors
 * both write to that list.
 */
import { createOnlineOrderIntake } from '@/services/app/online-order-intake'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { onlineOrderService } from '@/services/domain/online-order-service'
import { notificationState } from '@/services/platform/device/notifications.node'
import type { OnlineOrder } from '@/types/online-order'

import { assignPrinter } from './assign-printer'
import type { TestPrinter } from './printer'
import { until } from './until'

export interface IntakeOrder {
  do: 'take in'
  /** By default, those that the register lists. */
  orders?: OnlineOrder[]
  printer: TestPrinter['record']
}

/** What the driven register announced, and all that it logged or told of failures. */
export async function takeInOnlineOrders({ orders, printer }: IntakeOrder, businessOwnerId: string) {
  await assignPrinter(printer)
  const locationId = getCurrentLocationId()
  const listed = orders ?? (await onlineOrderService.getOnlineOrders(businessOwnerId, locationId))
  const complaints: string[] = []
  const complain = (...words: unknown[]) => void complaints.push(words.join(' '))
  // The register's process has silenced its console. This replaces it again, so that what the
  // services log reaches the test with the answer.
  console.warn = console.error = complain

  const failures = {
    onPrintFailed: complain,
    onPaymentFailed: complain,
    onItemsMissing: complain,
    // Gets an order and not words, so its customer is put into the text; joined as it is, the
    // object would read `[object Object]`.
    onSoldElsewhere: ({ customer_name }: OnlineOrder) => complain('Sold elsewhere too:', customer_name),
  }
  const listeners = { onConverted: () => undefined, ...failures }
  await createOnlineOrderIntake(listeners).take(listed, { businessOwnerId, locationId })
  // Only orders with the status NEW are waited for, at least one notification for each. With none
  // of them, zero notifications are enough.
  const fresh = listed.filter(({ status }) => status === 'NEW')
  await until(async () => notificationState.shown.length >= fresh.length)
  return { announced: notificationState.shown.map(({ body }) => body), complaints }
}
