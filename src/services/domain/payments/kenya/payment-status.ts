import { requireOwner } from '@/services/domain/shared/owner'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'

import { toResponseCode } from '../payment-record'
import { changeOnBackend, type PaymentRow } from '../stored-payments'
import { matchStockToResult } from './failed-sale-stock'
import { type CallbackResult, isKenyanGatewayConfigured, mobileMoneyGatewayService } from './gateway-service'

const tag = '[MobileMoneyWebhook]'

/** False unless a payment was changed. */
export async function updateMobileMoneyPaymentStatus(
  paymentId: number,
  status: string,
  resultCode: string | number,
  description: string,
  providerReference?: string,
  providerMetadata?: unknown,
): Promise<boolean> {
  const isPaid = status === 'success'
  const change = {
    payment_status: isPaid ? 'completed' : 'failed',
    callback_status: isPaid ? 'Success' : 'Failed',
    response_code: toResponseCode(resultCode) || null,
    response_desc: description,
    status_reason: description,
    provider_reference: providerReference || undefined,
    provider_metadata: (providerMetadata ?? undefined) as Json | undefined,
  }
  try {
    if (!(await changeOnBackend(await requireOwner(), { id: paymentId }, change)))
      throw new Error('Payment not found')
    appEvents.emit('TRANSACTION_UPDATED', { paymentId, status, timestamp: Date.now() })
    return true
  } catch (error) {
    console.error('Failed to update mobile money payment status:', error)
    return false
  }
}

/** The gateway's own reference comes with its first answer, if at all. */
type PaymentIdentity = Pick<PaymentRow, 'reference' | 'provider_reference' | 'amount'>

/** Not an answer without a result, or about another payment or amount. */
function isResultOf(payment: PaymentIdentity, result: CallbackResult): boolean {
  const { resultCode, externalReference, accountNumber, amount } = result
  const isNamed =
    [externalReference, accountNumber].includes(payment.reference) ||
    (externalReference !== '' && externalReference === payment.provider_reference)
  return isNamed && resultCode !== '' && (amount === 0 || Math.abs(amount - payment.amount) < 0.01)
}

/** The gateway's result for a payment; null while there is none. Throws when the gateway cannot be asked. */
export async function readPaymentResult(payment: PaymentIdentity) {
  const { success, data, error, statusCode } = await mobileMoneyGatewayService.checkPaymentStatus(
    payment.reference,
  )
  if (!success && statusCode !== 404 && statusCode !== 400) throw new Error(error ?? 'Status check failed')
  if (!success || !data) return null
  const result = mobileMoneyGatewayService.processCallback(data)
  return isResultOf(payment, result) ? { ...result, data } : null
}

type Outcome = Omit<CallbackResult, 'amount' | 'accountNumber'>

/** The stock first: when that fails, the payment is still pending and is asked about again. */
async function settle(payment: PaymentRow, result: Outcome, payload?: unknown): Promise<boolean> {
  await matchStockToResult(payment, result.isSuccess)
  return updateMobileMoneyPaymentStatus(
    payment.id,
    result.isSuccess ? 'success' : 'failed',
    result.resultCode,
    result.resultDescription,
    result.externalReference,
    payload,
  )
}

const gatewayPayments = () => supabase.from('payments').select().eq('api_source', 'MOBILE_MONEY_GATEWAY')

async function findPayment(column: 'reference' | 'provider_reference', value: string) {
  if (!value) return null
  return (await gatewayPayments().eq(column, value).limit(1).maybeSingle().throwOnError()).data
}

/** True when the callback has changed the payment that it names. */
export async function processWebhookCallback(payload: unknown): Promise<boolean> {
  try {
    const result = mobileMoneyGatewayService.processCallback(payload)
    const payment =
      (await findPayment('reference', result.accountNumber)) ??
      (await findPayment('reference', result.externalReference)) ??
      (await findPayment('provider_reference', result.externalReference))
    if (!payment) console.warn(`${tag} Payment not found for reference:`, result.externalReference)
    return payment !== null && isResultOf(payment, result) && (await settle(payment, result, payload))
  } catch (error) {
    console.error(`${tag} Error finding payment:`, error)
    return false
  }
}

export async function manuallyProcessCallback(
  reference: string,
  resultCode: string,
  description: string,
  providerReference?: string,
): Promise<boolean> {
  try {
    const payment = await findPayment('reference', reference)
    if (!payment) {
      console.warn(`${tag} Payment not found:`, reference)
      return false
    }
    return await settle(payment, {
      isSuccess: resultCode === '0' || resultCode === '00',
      resultCode,
      resultDescription: description,
      externalReference: providerReference ?? '',
    })
  } catch (error) {
    console.error(`${tag} Manual processing error:`, error)
    return false
  }
}

export interface PollResult {
  success: boolean
  status: 'completed' | 'failed' | 'timeout' | 'error'
  message: string
}

export const TIMED_OUT: PollResult = {
  success: false,
  status: 'timeout',
  message: 'Payment status check timed out. Please check manually.',
}

/** Follows a recorded payment until the gateway has a result for it. A check that hangs does not hold up the next. */
export function pollPaymentStatus(reference: string, checks = 12, intervalMs = 5000): Promise<PollResult> {
  return new Promise((resolve) => {
    let count = 0
    const timer = setInterval(async () => {
      const isLast = ++count >= checks
      if (isLast) clearInterval(timer)
      try {
        const result = await takePaymentResult(reference)
        if (result) {
          clearInterval(timer)
          const { isSuccess: success, resultDescription: message } = result
          resolve({ success, status: success ? 'completed' : 'failed', message })
        } else if (isLast) resolve(TIMED_OUT)
      } catch (error) {
        console.error(`${tag} Polling error:`, error)
        if (isLast) resolve({ success: false, status: 'error', message: 'Failed to check payment status.' })
      }
    }, intervalMs)
  })
}

/** Stores the gateway's result with the payment. Null while there is none. */
async function takeResult(payment: PaymentRow | null): Promise<CallbackResult | null> {
  const result = payment && (await readPaymentResult(payment).catch(() => null))
  if (!payment || !result) return null
  if (!(await settle(payment, result, result.data))) throw new Error('The status could not be stored')
  return result
}

/** Asks once about a recorded payment. Null while there is no result, or the backend does not have the payment. */
export const takePaymentResult = async (reference: string) =>
  takeResult(await findPayment('reference', reference))

/** The ten newest. */
export async function getPendingMobileMoneyPayments(userId: string): Promise<PaymentRow[]> {
  const { data, error } = await gatewayPayments()
    .match({ user_id: userId, payment_status: 'pending' })
    .order('created_at', { ascending: false })
    .limit(10)
  if (error) console.error(`${tag} Error fetching pending payments:`, error)
  return data ?? []
}

/** For payments that were confirmed after the polling had ended or the app was closed. Never throws. */
export async function settlePendingMobileMoneyPayments(userId: string): Promise<void> {
  if (!isKenyanGatewayConfigured()) return
  await Promise.allSettled((await getPendingMobileMoneyPayments(userId)).map(takeResult))
}
