import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { appEvents } from '@/services/platform/events'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import {
  listSplits,
  paidAmountOf,
  type SplitPayment,
  useSplitPaymentStore,
} from '@/store/useSplitPaymentStore'

const ticketOf = ({ ctx }: SplitPayment) => findTicketIdOf(ctx?.cartItems)

function paidFor(splits: SplitPayment[], ticketId: string): number {
  const split = splits.find((one) => ticketOf(one) === ticketId)
  return split ? paidAmountOf(split) : 0
}

const inTurn = createTaskQueue()

/** By ticket, what the backend has yet to hear. */
const unsentAmounts = new Map<string, number>()

async function sendAmount(ticketId: string, amount: number) {
  const { data } = await supabase
    .from('saved_orders')
    .update({ part_paid: amount || null })
    .eq('id', ticketId)
    .select('id')
    .throwOnError()
  // One that was opened without a network may not have arrived yet.
  const hasArrived = data.length > 0 || amount === 0
  if (hasArrived && unsentAmounts.get(ticketId) === amount) unsentAmounts.delete(ticketId)
}

const sendAmounts = () =>
  inTurn(async () => {
    if (unsentAmounts.size === 0 || !(await mayBeOnline())) return
    for (const [id, amount] of unsentAmounts)
      await sendAmount(id, amount).catch((error) =>
        console.warn('[PartPayments] The ticket does not tell of it:', error),
      )
  })

/**
 * Notes on its ticket what a split payment has taken so far: until it is finished there is no sale, and another register
 * would charge the whole ticket. Returns the function that stops this.
 */
export function followPartPayments(): () => void {
  const stops = [
    useSplitPaymentStore.subscribe((now, earlier) => {
      // A sign-out only takes deposits out of the memory: their tickets go on telling of them.
      if (!useAuthStore.getState().user) return
      const [splits, before] = [listSplits(now), listSplits(earlier)]
      for (const id of new Set([...splits, ...before].flatMap((split) => ticketOf(split) ?? []))) {
        const paid = paidFor(splits, id)
        if (paid !== paidFor(before, id)) unsentAmounts.set(id, paid)
      }
      void sendAmounts()
    }),
    // What was taken without a network, or for a ticket that was still on its way
    appEvents.on('tickets_sent', () => void sendAmounts()),
  ]
  return () => stops.forEach((stop) => stop())
}
