import { readPaymentResult } from '@/services/domain/payments/kenya/payment-status'
import { SnippeRefusal } from '@/services/domain/payments/snippe/snippe-request'
import { fetchSnippePaymentStatus } from '@/services/domain/payments/snippe/snippe-service'

import type { KenyanPhoneRequest, PhoneRequest, TraceableRequest } from './stored-requests'

export const POLL_EVERY_MS = 5000
const FRESH_FOR_MS = 180_000

/** A refusal in words for the cashier. */
export type RequestStatus = 'paid' | 'open' | { refusal: string }

const SNIPPE_REFUSALS = ['failed', 'expired', 'cancelled', 'voided', 'reversed']

export const orderIdOf = ({ response }: KenyanPhoneRequest): string =>
  String(response?.transactionId || response?.reference || '')

const NOT_FOUND = 404

/** Throws when the gateway cannot tell. */
export async function readStatus(request: TraceableRequest): Promise<RequestStatus> {
  const { reference, sale } = request
  if (request.gateway === 'kenya') {
    const result = await readPaymentResult({
      reference,
      amount: sale.amount,
      provider_reference: orderIdOf(request),
    })
    if (!result) return 'open'
    return result.isSuccess ? 'paid' : { refusal: result.resultDescription || 'The payment failed.' }
  }
  const status = await fetchSnippePaymentStatus(reference, 'checkout').catch((error: unknown) => {
    if (error instanceof SnippeRefusal && error.status === NOT_FOUND) return 'not found yet'
    throw error
  })
  if (status === 'completed') return 'paid'
  return SNIPPE_REFUSALS.includes(status) ? { refusal: `Mobile money payment ${status}.` } : 'open'
}

export const ageOf = ({ sentAt }: PhoneRequest): number => Date.now() - sentAt

/** Its question may still stand on the customer's phone. */
export const isFresh = (request: PhoneRequest): boolean => ageOf(request) < FRESH_FOR_MS
