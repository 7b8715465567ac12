import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

type Split = ReturnType<typeof useSplitPaymentStore.getState>

const paidFor = ({ ctx, results }: Split, ticketId: string) =>
  findTicketIdOf(ctx?.cartItems) === ticketId ? results.reduce((sum, { amount }) => sum + amount, 0) : 0

const inTurn = createTaskQueue()

const note = (ticketId: string, amount: number) =>
  inTurn(async () => {
    if (!(await mayBeOnline())) return
    const part_paid = amount || null
    await supabase.from('saved_orders').update({ part_paid }).eq('id', ticketId).throwOnError()
  })

/**
 * Notes on its ticket what a split payment has taken so far: until it is finished there is no sale, and another register
 * would charge the whole ticket. Gives the function that ends this.
 */
export const followPartPayments = (): (() => void) =>
  useSplitPaymentStore.subscribe((split, before) => {
    const tickets = [split, before].flatMap(({ ctx }) => findTicketIdOf(ctx?.cartItems) ?? [])
    for (const id of new Set(tickets)) {
      const paid = paidFor(split, id)
      if (paid === paidFor(before, id)) continue
      note(id, paid).catch((error) => console.warn('[PartPayments] The ticket does not tell of it:', error))
    }
  })
