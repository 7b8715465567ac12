import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { appEvents } from '@/services/platform/events'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

type Split = ReturnType<typeof useSplitPaymentStore.getState>

const paidFor = ({ ctx, results }: Split, ticketId: string) =>
  findTicketIdOf(ctx?.cartItems) === ticketId ? results.reduce((sum, { amount }) => sum + amount, 0) : 0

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
    useSplitPaymentStore.subscribe((split, before) => {
      const tickets = [split, before].flatMap(({ ctx }) => findTicketIdOf(ctx?.cartItems) ?? [])
      for (const id of new Set(tickets)) {
        const paid = paidFor(split, id)
        if (paid !== paidFor(before, id)) untold.set(id, paid)
      }
      void tell()
    }),
    // What was taken without a network
    appEvents.on('pos_pending_sync_complete', () => void tell()),
  ]
  return () => stops.forEach((stop) => stop())
}
