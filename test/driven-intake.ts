import { createOnlineOrderIntake } from '@/services/app/online-order-intake'
import { notificationState } from '@/services/platform/device/notifications.node'
import type { OnlineOrder } from '@/types/online-order'

import { assignPrinter } from './assign-printer'
import type { TestPrinter } from './printer'
import { until } from './until'

export interface IntakeOrder {
  do: 'take in'
  orders: OnlineOrder[]
  printer: TestPrinter['record']
}

/** What the driven register announced, and all that it logged or told of failures. */
export async function takeInOnlineOrders({ orders, printer }: IntakeOrder, businessOwnerId: string) {
  await assignPrinter(printer)
  const complaints: string[] = []
  const complain = (...words: unknown[]) => void complaints.push(words.join(' '))
  console.warn = console.error = complain

  const failures = { onPrintFailed: complain, onPaymentFailed: complain, onItemsMissing: complain }
  const listeners = { onConverted: () => undefined, ...failures }
  await createOnlineOrderIntake(listeners).take(orders, { businessOwnerId })
  await until(async () => notificationState.shown.length > 0)
  return { announced: notificationState.shown.map(({ body }) => body), complaints }
}
