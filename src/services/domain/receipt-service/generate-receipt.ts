/*
 * Turns a payment into receipt HTML and, where asked, leaves a record of it. The payment and a
 * business profile first become receipt data, which one of two layouts then renders; a reprint
 * starts from stored data instead. The two functions that save records catch their errors and
 * answer null, while the two that only render let errors through.
 */
import { getProfile } from '@/services/domain/profile-service'
import { getCurrentUserId } from '@/services/platform/database/records'
import type { Json } from '@/types/database'
import type { BusinessProfile } from '@/types/profile'

import { createReceiptDataFromPayment, type ReceiptPaymentInput } from './receipt-data'
import { generateEnhancedReceiptHTML, generateReceiptHTML } from './receipt-layouts'
import { type ReceiptFormat, type ReceiptType, saveReceiptRecord } from './receipt-records'
import { getReceiptDataByPaymentId } from './stored-receipt'

type Profile = Partial<BusinessProfile> | null

/**
 * Null both when nobody is signed in and when no profile is found; only the second is logged.
 * `getProfile` catches its own errors, so a failed read also ends here as null.
 */
async function readOwnProfile(): Promise<Profile> {
  const userId = await getCurrentUserId()
  if (!userId) return null
  const profile = await getProfile(userId)
  if (!profile) console.warn('Could not fetch business profile, using defaults')
  return profile
}

/** The plain layout, for the signed-in business if `profile` is left out. */
export async function generateReceiptFromPayment(
  payment: ReceiptPaymentInput,
  profile?: Profile,
): Promise<string> {
  // Null counts as left out, but an empty object does not: `{}` skips the lookup and prints
  // defaults such as "Your Business".
  const business = profile ?? (await readOwnProfile()) ?? {}
  return generateReceiptHTML(await createReceiptDataFromPayment(payment, business))
}

/** The enhanced layout, from the arguments alone. */
export async function generateQuickReceipt(payment: ReceiptPaymentInput, profile?: Profile): Promise<string> {
  return generateEnhancedReceiptHTML(await createReceiptDataFromPayment(payment, profile ?? {}))
}

/** A receipt whose record could not be saved has an id that begins with "temp_". */
export async function generateAndSaveReceipt(
  payment: ReceiptPaymentInput,
  type: ReceiptType = 'standard',
  format: ReceiptFormat = 'pdf',
  profile?: Profile,
): Promise<{ html: string; receiptId: string } | null> {
  try {
    // The page is made before the record is saved, so a save that yields no record still leaves a
    // receipt to return.
    const html = await generateReceiptFromPayment(payment, profile)
    // The id may come as text, but records are filed under a number.
    const saved = await saveReceiptRecord(Number(payment.id), type, format, {
      payment_reference: payment.reference,
      generated_at: new Date().toISOString(),
      payment_method: payment.payment_method,
      total_amount: payment.amount,
    })
    if (!saved) console.warn('Receipt generated but could not save record')
    // Payment 7 without a saved record gives "temp_7", so the caller can tell it from a stored id.
    return { html, receiptId: saved?.id ?? `temp_${payment.id}` }
  } catch (error) {
    console.error('Error generating and saving receipt:', error)
    return null
  }
}

/** The plain layout of a stored payment, noted as a reprint. Printing it is the caller's. */
export async function reprintReceipt(paymentId: number): Promise<string | null> {
  try {
    const receipt = await getReceiptDataByPaymentId(paymentId)
    // Without receipt data nothing is rendered, and no reprint is noted.
    if (!receipt) return null
    const html = generateReceiptHTML(receipt)
    // The record holds the data as printed now, so it still shows this reprint if the payment or
    // the profile changes later.
    const data = { reprint_date: new Date().toISOString(), original_data: receipt }
    await saveReceiptRecord(paymentId, 'reprint', 'thermal', data as unknown as Json)
    return html
  } catch (error) {
    console.error('Error reprinting receipt:', error)
    return null
  }
}
