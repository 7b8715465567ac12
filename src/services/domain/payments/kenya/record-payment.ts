import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

import { makeSale, type SaleDetails } from '../make-sale'
import type { RecordedPayment } from '../payment-record'

export const kenyanProviderName = (provider: string): string =>
  provider === 'airtel' ? 'Airtel Kenya' : 'M-Pesa Kenya'

export interface MobileMoneySale extends SaleDetails {
  provider: string
  phoneNumber: string
  reference: string
  /** The gateway's own reference. */
  orderId: string
  providerMetadata?: object
  /** The gateway has confirmed it already. */
  isPaid?: boolean
}

const AWAITED = {
  callback_status: 'pending',
  payment_status: 'pending',
  response_desc: 'Payment initiated - awaiting confirmation',
  status_reason: 'Awaiting customer confirmation on mobile device',
}
const PAID = { callback_status: 'Success', payment_status: 'completed' }

/** Mostly before the customer has confirmed: the gateway's result changes the status. */
export function recordMobileMoneyPayment(sale: MobileMoneySale): Promise<RecordedPayment> {
  const { amount, provider, phoneNumber, reference, orderId } = sale
  return makeSale({
    ...sale,
    tag: 'recordMobileMoneyPayment',
    announced: { provider },
    payment: {
      reference,
      api_source: 'MOBILE_MONEY_GATEWAY',
      response_source: 'MOBILE_MONEY_GATEWAY',
      payment_method: kenyanProviderName(provider),
      product: 'POS Sale',
      callback: 'pending',
      hash: bytesToHex(md5(utf8ToBytes(`${reference}-${amount}-${phoneNumber}`))),
      mobile_no: phoneNumber,
      ...(sale.isPaid ? PAID : AWAITED),
      response_order_id: orderId,
      provider_reference: orderId,
      provider_metadata: sale.providerMetadata,
    },
  })
}
