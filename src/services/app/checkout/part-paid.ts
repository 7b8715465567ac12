import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { appEvents } from '@/services/platform/events'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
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

/** By ticket, until the backend has it. */
const untold = new Map<string, number>()

async function note(ticketId: string, amount: number) {
  const { data } = await supabase
    .from('saved_orders')
    .update({ part_paid: amount || null })
    .eq('id', ticketId)
    .select('id')
    .throwOnError()
  // One that was opened without a network may not have arrived yet.
  const isTold = data.length > 0 || amount === 0
  if (isTold && untold.get(ticketId) === amount) untold.delete(ticketId)
}

const tell = () =>
  inTurn(async () => {
    if (untold.size === 0 || !(await mayBeOnline())) return
    for (const [id, amount] of untold)
      await note(id, amount).catch((error) =>
        console.warn('[PartPayments] The ticket does not tell of it:', error),
      )
  })

/**
 * Notes on its ticket what a split payment has taken so far: until it is finished there is no sale, and another register
 * would charge the whole ticket. Gives the function that ends this.
 */
export function followPartPayments(): () => void {
  const stops = [
    useSplitPaymentStore.subscribe((now, earlier) => {
      const [splits, before] = [listSplits(now), listSplits(earlier)]
      for (const id of new Set([...splits, ...before].flatMap((split) => ticketOf(split) ?? []))) {
        const paid = paidFor(splits, id)
        if (paid !== paidFor(before, id)) untold.set(id, paid)
      }
      void tell()
    }),
    // What was taken without a network
    appEvents.on('pos_pending_sync_complete', () => void tell()),
  ]
  return () => stops.forEach((stop) => stop())
}
