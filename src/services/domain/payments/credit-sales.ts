/*
 * Lists the owner's credit sales and books what customers pay back on them. Lists come from the
 * backend online and from the device offline. A repayment begins with the backend's row in both
 * cases, since the new totals are worked out from the ones stored before. A newer unsent copy on
 * this device takes that row's place, the repayment is added, and the result is written to the
 * backend or the device and then announced. Online, the write holds only if the row has not
 * changed since it was read.
 */
import { requireOwner } from '@/services/domain/shared/owner'
import { backendNow } from '@/services/platform/backend-clock'
import { queryRecords } from '@/services/platform/database/records'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'

import { isLocalPaymentId } from './local-payment-id'
import { announceChange } from './payment-changes'
import { creditSaleColumns, difference } from './payment-record'
import {
  changeOnBackend,
  changeOnDevice,
  findDevicePayment,
  fromDeviceRow,
  type PaymentRow,
} from './stored-payments'

/**
 * Used by the device filter and the backend query alike, so that both lists follow the same rule.
 */
const OPEN = ['unpaid', 'partial']

const ownPayments = (userId: string) =>
  supabase
    .from('payments')
    .select(
      `*, customer:customers(id, first_name, last_name, phone_number, email),
       payment_items(id, quantity, price_per_unit, total_price, item:pos_items(id, name), variation:pos_variations(id, name))`,
    )
    .eq('user_id', userId)

/** With its customer and lines when it comes from the backend. */
export type StoredCreditSale = PaymentRow &
  Partial<NonNullable<Awaited<ReturnType<typeof ownPayments>>['data']>[number]>

/** Newest first. */
export async function getCreditSales(isOnline = true, includeSettled = false): Promise<StoredCreditSale[]> {
  const userId = await requireOwner()
  if (!isOnline) {
    const where = "user_id = ? AND api_source = 'CREDIT_SALE'"
    const sales = (await queryRecords('payments', where, [userId], 'created_at DESC')).map(fromDeviceRow)
    // A sale without a status counts as '' and is left out unless settled sales are wanted, just
    // as the backend's `in` never matches a null.
    return sales.filter((sale) => includeSettled || OPEN.includes(sale.payment_status ?? ''))
  }
  // Passed as a function, so that each call builds a new query.
  const { data, error } = await readAllPages(() => {
    const all = ownPayments(userId).eq('api_source', 'CREDIT_SALE').order('created_at', { ascending: false })
    return includeSettled ? all : all.in('payment_status', OPEN)
  })
  if (!error) return data
  console.error('[getCreditSales] Error fetching credit sales:', error)
  throw error
}

/** Offline, null when this device has no such sale. Online, a sale that the backend lacks is a failure. */
export async function getCreditSaleById(
  paymentId: number,
  isOnline = true,
): Promise<StoredCreditSale | null> {
  const userId = await requireOwner()
  // The backend does not know an id made on this device. Such a sale is looked up here even when
  // online, so null can come back then too.
  if (!isOnline || isLocalPaymentId(paymentId)) return findDevicePayment(userId, { id: paymentId })
  const { data, error } = await ownPayments(userId).eq('id', paymentId).single()
  if (!error) return data
  console.error('[getCreditSaleById] Error fetching credit sale:', error)
  throw error
}

interface CreditMetadata {
  total_amount?: number
  amount_paid?: number
  customer_note?: string
  due_date?: string | null
  payment_history?: Json[]
}

type Repayment = { amount: number; date: string; method: string; note: string }

/**
 * Works out the columns anew from the stored totals and one repayment. With total_amount 100,
 * amount_paid 30 and a repayment of 20, difference(30, -20) gives 50 paid of 100. Without
 * metadata, the sale's amount is the total and nothing counts as paid so far.
 */
function repaidColumns({ amount, provider_metadata }: PaymentRow, repayment: Repayment) {
  const before = (provider_metadata ?? {}) as CreditMetadata
  const columns = creditSaleColumns({
    total: before.total_amount ?? amount,
    paid: difference(before.amount_paid ?? 0, -repayment.amount),
    note: repayment.note,
    dueDate: before.due_date ?? null,
    date: repayment.date,
  })
  // The sale's own customer_note is set after the fresh metadata, so the note of a repayment
  // cannot replace it; that one is kept in the history entry. The history is extended, never
  // started over, so earlier repayments stay.
  return {
    ...columns,
    provider_metadata: {
      ...columns.provider_metadata,
      customer_note: before.customer_note ?? '',
      payment_history: [...(before.payment_history ?? []), repayment],
    },
  }
}

/**
 * Reads from the backend even what is to be changed on this device: only the backend knows what other registers were
 * paid.
 */
async function readFromBackend(userId: string, paymentId: number): Promise<PaymentRow> {
  // A local id is exchanged for the reference, which the device and the backend share.
  const deviceCopy = isLocalPaymentId(paymentId) ? await findDevicePayment(userId, { id: paymentId }) : null
  const by = deviceCopy ? { reference: deviceCopy.reference } : { id: paymentId }
  const { data, error } = await supabase
    .from('payments')
    .select('*')
    .match({ ...by, user_id: userId })
    .single()
  // `single` fails when no row matches and also when the backend is out of reach, so a repayment
  // to be saved on the device stops here as well.
  if (error) throw new Error('Payment not found', { cause: error })
  return data
}

/** A repayment that waits to be sent counts too. */
async function withUnsentChanges(stored: PaymentRow): Promise<PaymentRow> {
  const deviceCopy = await findDevicePayment(stored.user_id, { reference: stored.reference })
  // At equal times the backend's row is kept. If 20 was repaid here and is not sent yet, starting
  // from the backend's row would lose those 20 from the new total.
  const isNewer =
    deviceCopy?.sync_status === 'pending' && new Date(deviceCopy.updated_at) > new Date(stored.updated_at)
  return isNewer ? deviceCopy : stored
}

/** Books what the customer pays now. Throws unless it was booked. */
export async function updateCreditSalePayment(
  paymentId: number,
  amount: number,
  method = 'cash',
  note = '',
  isOnline = true,
): Promise<true> {
  try {
    const userId = await requireOwner()
    // NaN and infinite amounts would spoil the stored totals. Zero passes and still adds a history
    // entry.
    if (!Number.isFinite(amount) || amount < 0) throw new Error('Please enter a valid amount')
    const stored = await readFromBackend(userId, paymentId)
    // Taken from the backend's row, not from a newer device copy: the online write compares
    // updated_at with what the backend holds.
    const { id, reference, updated_at } = stored
    const repayment = { amount, date: backendNow().toISOString(), method, note }
    const change = repaidColumns(await withUnsentChanges(stored), repayment)
    if (!isOnline) {
      if (!(await changeOnDevice(userId, { reference }, change))) throw new Error('Payment not found')
    } else if (!(await changeOnBackend(userId, { id, updated_at }, change))) {
      // Another register has booked a repayment meanwhile. Saving this one would erase it.
      throw new Error('The sale was changed meanwhile. Please try again.')
    }
    announceChange(paymentId, isOnline ? { creditSale: true } : undefined)
    return true
  } catch (error) {
    console.error('[updateCreditSalePayment] Error updating payment:', error)
    throw error
  }
}
