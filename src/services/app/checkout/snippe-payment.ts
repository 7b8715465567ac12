import {
  fetchSnippePaymentStatus,
  fetchSnippeSessionStatus,
} from '@/services/domain/payments/snippe/snippe-service'
import { openAddress } from '@/services/platform/device/links'
import { pause } from '@/utils/time'

import type { PaymentSuccessParams } from './payment-success-params'

const POLL_EVERY_MS = 5000
const POLLS = 36
const REFUSALS = ['failed', 'expired', 'cancelled']

const kinds = {
  /** The customer confirms on the phone. */
  snippe_mobile: {
    referenceIn: 'snippePaymentReference',
    missing: 'Missing Snippe payment reference.',
    name: 'Snippe mobile payment',
    note: 'Snippe mobile payment',
    fetchStatus: fetchSnippePaymentStatus,
  },
  /** The customer pays on the gateway's own page. */
  snippe_session: {
    referenceIn: 'snippeSessionReference',
    missing: 'Missing Snippe session reference.',
    name: 'Snippe payment',
    note: 'Snippe session',
    fetchStatus: fetchSnippeSessionStatus,
  },
} as const

/** Settles when the customer has paid. Throws, in words for the cashier, when that will not happen any more. */
export async function waitForSnippePayment(
  kind: keyof typeof kinds,
  params: Pick<PaymentSuccessParams, 'snippePaymentReference' | 'snippeSessionReference'>,
  wait = pause,
): Promise<{ reference: string; note: string }> {
  const { referenceIn, missing, name, note, fetchStatus } = kinds[kind]
  const reference = params[referenceIn]
  if (!reference) throw new Error(missing)
  for (let poll = 0; poll < POLLS; poll++) {
    const status = await fetchStatus(reference, 'checkout')
    if (status === 'completed') return { reference, note: `${note} ${reference}` }
    if (REFUSALS.includes(status)) throw new Error(`${name} ${status}.`)
    await wait(POLL_EVERY_MS)
  }
  throw new Error(`${name} confirmation timed out.`)
}

/** Nobody waits for the page: the customer may also pay on a phone of their own. */
export async function openSnippeCheckout(address: string): Promise<void> {
  try {
    if (!/^https?:/i.test(address)) throw new Error(`Not a web address: ${address}`)
    await openAddress(address)
  } catch (error) {
    console.error('[PaymentSuccess] Unable to open Snippe checkout URL', error)
  }
}
