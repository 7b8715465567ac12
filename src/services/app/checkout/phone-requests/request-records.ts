import { recordMobileMoneyPayment } from '@/services/domain/payments/kenya/record-payment'
import { clientTxnIdOf, type RecordedPayment } from '@/services/domain/payments/payment-record'
import { recordMorePaymentOption } from '@/services/domain/payments/record-sale'
import { recordUncountedMoney } from '@/services/domain/payments/uncounted-money'

import { answerInTime } from '../record-at-once'
import { orderIdOf } from './request-status'
import type { KenyanPhoneRequest, PhoneRequest, TraceableRequest } from './stored-requests'

export const referenceOf = ({ reference, key }: PhoneRequest): string => reference ?? key

export function noteOf(request: PhoneRequest): string {
  const name = request.gateway === 'kenya' ? 'Mobile money payment' : 'Snippe mobile payment'
  return [`${name} ${referenceOf(request)}`, request.sale.note].filter(Boolean).join(' - ')
}

export const metadataOf = ({ provider, sale, sentAt, response }: KenyanPhoneRequest) => ({
  provider,
  phone: sale.phone,
  initiatedAt: new Date(sentAt).toISOString(),
  response,
})

/** A request makes one payment, however often it is recorded, under the cashier who sent it. */
const identityOf = (request: PhoneRequest) => ({
  amount: request.sale.amount,
  origin: request.origin,
  attribution: request.attribution,
  clientTxnId: clientTxnIdOf(referenceOf(request)),
})

/** The sale also completes the ticket that its lines name. */
export function recordPhoneSale(request: TraceableRequest): Promise<RecordedPayment> {
  const { sale, saleId } = request
  const { paymentType, paymentMethod, customerId, cartItems, discount, discountId, phone } = sale
  const goods = { cartItems, discountAmount: discount, discountId, saleId, isMoneyTaken: true }
  const details = { ...identityOf(request), ...goods, customerId }
  return answerInTime((onSaved) =>
    request.gateway === 'kenya'
      ? recordMobileMoneyPayment({
          ...details,
          onSaved,
          isPaid: true,
          provider: request.provider,
          reference: request.reference,
          phoneNumber: phone,
          orderId: orderIdOf(request),
          providerMetadata: metadataOf(request),
        })
      : recordMorePaymentOption({
          ...details,
          onSaved,
          paymentType,
          selectedNetwork: paymentMethod,
          note: noteOf(request),
        }),
  )
}

export const recordUncounted = (
  request: PhoneRequest,
  status: Parameters<typeof recordUncountedMoney>[0]['status'],
  advice: string,
) =>
  recordUncountedMoney({
    ...identityOf(request),
    customerId: request.sale.customerId,
    status,
    reference: referenceOf(request),
    paymentMethod: request.sale.paymentMethod,
    phone: request.sale.phone,
    advice: `${noteOf(request)}: ${advice}`,
  })
