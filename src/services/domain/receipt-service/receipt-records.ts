import { isLocalPaymentId } from '@/services/domain/payments/local-payment-id'
import { findSignedInUser } from '@/services/platform/sending'
import { supabase } from '@/services/platform/supabase'
import type { Database, Json } from '@/types/database'

// What was issued for each payment: the automatic record of the sale, prints, reprints and PDFs. The backend alone keeps
// it. None of these functions throws: whatever happens here, a sale or a print goes on.

export type ReceiptRecord = Database['public']['Tables']['receipts']['Row']

/** "standard" is the automatic record of a sale. */
export type ReceiptType = 'standard' | 'thermal' | 'reprint'
export type ReceiptFormat = 'thermal' | 'pdf'

/** Null when nothing was written. */
export async function saveReceiptRecord(
  paymentId: number,
  type: ReceiptType = 'thermal',
  format: ReceiptFormat = 'thermal',
  data?: Json,
  printStatus: 'success' | 'failed' = 'success',
  errorMessage?: string,
): Promise<Pick<ReceiptRecord, 'id'> | null> {
  try {
    const userId = await findSignedInUser()
    if (!userId) {
      console.log('User not authenticated, skipping receipt record save')
      return null
    }
    const isSent = !isLocalPaymentId(paymentId) && (await isOnBackend(paymentId))
    if (!isSent) {
      console.log(
        `[saveReceiptRecord] Payment ${paymentId} not in Supabase yet (offline), skipping receipt record`,
      )
      return null
    }
    const { data: saved } = await supabase
      .from('receipts')
      .insert({
        payment_id: paymentId,
        receipt_type: type,
        receipt_format: format,
        receipt_data: data,
        print_status: printStatus,
        error_message: errorMessage,
        printed_by: userId,
        user_id: userId,
      })
      .select('id')
      .single()
      .throwOnError()
    console.log('Receipt record saved:', saved.id)
    return saved
  } catch (error) {
    console.error('Error saving receipt record:', error)
    return null
  }
}

async function isOnBackend(paymentId: number): Promise<boolean> {
  const payment = supabase.from('payments').select('id').eq('id', paymentId).maybeSingle()
  return (await payment.throwOnError()).data !== null
}

/** Whether the payment has its automatic record. */
export async function checkReceiptExists(paymentId: number): Promise<boolean> {
  if (isLocalPaymentId(paymentId)) return false
  try {
    const { data } = await ownReceipts(await requireUser())
      .eq('payment_id', paymentId)
      .eq('receipt_type', 'standard')
      .limit(1)
      .throwOnError()
    return data.length > 0
  } catch (error) {
    console.error('Error checking receipt existence:', error)
    return false
  }
}

export async function getReceiptById(receiptId: string): Promise<ReceiptRecord | null> {
  try {
    const found = ownReceipts(await requireUser())
      .eq('id', receiptId)
      .maybeSingle()
    return (await found.throwOnError()).data
  } catch (error) {
    console.error('Error fetching receipt by ID:', error)
    return null
  }
}

/** Newest first. */
export async function getReceiptHistory(paymentId: number): Promise<ReceiptRecord[]> {
  if (isLocalPaymentId(paymentId)) return []
  try {
    const { data } = await ownReceipts(await requireUser())
      .eq('payment_id', paymentId)
      .order('created_at', { ascending: false })
      .throwOnError()
    return data
  } catch (error) {
    console.error('Error fetching receipt history:', error)
    return []
  }
}

async function requireUser(): Promise<string> {
  const userId = await findSignedInUser()
  if (!userId) throw new Error('User not authenticated')
  return userId
}

const ownReceipts = (userId: string) => supabase.from('receipts').select('*').eq('user_id', userId)
