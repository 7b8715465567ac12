import { createTaskQueue } from '@/services/platform/device/task-queue'
import { kvStorage } from '@/services/platform/kv-storage'
import { findSignedInUser, isRefusal } from '@/services/platform/sending'
import { supabase } from '@/services/platform/supabase'
import { codeOf } from '@/utils/errors'

import { pointsOf } from './points'

const isCompletedStatus = (status: string | null) =>
  ['completed', 'success', 'paid'].includes(status?.toLowerCase() ?? '')

/** The location's own wins over the one of the whole business. */
async function findProgram(locationId: string) {
  const { data } = await supabase
    .from('loyalty_programs')
    .select(
      `id, location_id, rules:loyalty_rules(*), promotions:loyalty_promotions(*, places:loyalty_promotion_locations(location_id),
       items:loyalty_promotion_items(item_id), categories:loyalty_promotion_categories(category_id))`,
    )
    .eq('is_active', true)
    .order('created_at')
    .throwOnError()
  return data.find((own) => own.location_id === locationId) ?? data.find((wide) => !wide.location_id)
}

async function readLines(paymentId: number) {
  const sold = await supabase
    .from('payment_items')
    .select('item_id, quantity')
    .eq('payment_id', paymentId)
    .throwOnError()
  const ids = [...new Set(sold.data.flatMap(({ item_id }) => item_id ?? []))]
  const items = await supabase.from('pos_items').select('id, category_id').in('id', ids).throwOnError()
  return sold.data.map(({ item_id, quantity }) => ({
    itemId: item_id,
    categoryId: items.data.find(({ id }) => id === item_id)?.category_id ?? null,
    quantity,
  }))
}

/** Throws when a read fails: points worked out from a part of the rules would be booked for good. */
async function accrue(paymentId: number): Promise<void> {
  const { data: payment } = await supabase
    .from('payments')
    .select('customer_id, amount, location_id, payment_status, created_at')
    .eq('id', paymentId)
    .maybeSingle()
    .throwOnError()
  if (!payment?.customer_id || !payment.location_id || !isCompletedStatus(payment.payment_status)) return
  const program = await findProgram(payment.location_id)
  if (!program) return
  const { base, bonus } = pointsOf(
    { amount: payment.amount, lines: await readLines(paymentId), madeAt: payment.created_at },
    program.rules.filter((rule) => rule.is_active),
    program.promotions.filter(
      ({ is_active, places }) =>
        is_active && places.some((place) => place.location_id === payment.location_id),
    ),
  )
  if (base + bonus <= 0) return
  await supabase
    .rpc('accrue_loyalty_points', {
      p_payment_id: paymentId,
      p_program_id: program.id,
      p_points: Math.round(base + bonus),
      p_base_points: base,
      p_bonus_points: bonus,
    })
    .throwOnError()
}

// The payments whose points are still to be booked. The list outlasts a restart and a sign-out. The backend books each
// once.

const dueKey = (userId: string) => `loyalty-due:${userId}`
const readDue = (userId: string) => kvStorage.getList<number>(dueKey(userId))

const inTurn = createTaskQueue()

/** Books what is due for whoever is signed in, and returns the payments that still wait. Never throws. */
export const settleLoyalty = (): Promise<number[]> =>
  inTurn(async () => {
    const userId = await findSignedInUser().catch(() => undefined)
    if (!userId) return []
    for (const paymentId of readDue(userId)) {
      try {
        await accrue(paymentId)
      } catch (error) {
        console.warn('[loyalty-service] Failed to process loyalty accrual:', error)
        if (!codeOf(error) || !isRefusal(error)) break
      }
      // Somebody else has signed in meanwhile: the payment was not found, and its points not booked.
      if ((await findSignedInUser().catch(() => undefined)) !== userId) break
      // Removes one entry only: the sale may have been sent again meanwhile, this time with its customer.
      const due = readDue(userId)
      const turn = due.indexOf(paymentId)
      kvStorage.setJSON(
        dueKey(userId),
        due.filter((_, index) => index !== turn),
      )
    }
    return readDue(userId)
  })

interface SentPayment {
  user_id?: string | null
  customer_id?: unknown
  api_source?: unknown
  payment_method?: unknown
}

/** Cash, cards and payments by phone earn points. Splits, credit and methods that the shop tracks by hand do not. */
const isOfEarningKind = ({ api_source, payment_method }: SentPayment) =>
  // A card on a bank's own terminal is tracked by hand. It has the same source, but the bank's name as its method.
  api_source === 'CARD_PAYMENT'
    ? payment_method === 'card'
    : api_source === 'TERMINAL' || api_source === 'QUENDARIX'

/** Call it when the backend has taken a sale, before that is marked as sent. Nobody waits for the points. */
export function processLoyaltyForCompletedPayment(paymentId: number, payment: SentPayment): void {
  const { user_id, customer_id } = payment
  if (!user_id || !customer_id || !isOfEarningKind(payment)) return
  kvStorage.setJSON(dueKey(user_id), [...readDue(user_id), paymentId])
  void settleLoyalty()
}
