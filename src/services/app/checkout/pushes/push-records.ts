import { recordMobileMoneyPayment } from '@/services/domain/payments/kenya/record-payment'
import { clientTxnIdOf, type RecordedPayment } from '@/services/domain/payments/payment-record'
import { recordMorePaymentOption } from '@/services/domain/payments/record-sale'
import { recordUncountedMoney } from '@/services/domain/payments/uncounted-money'

import { answerInTime } from '../record-at-once'
import type { KenyanPush, KnownPush, Push } from './kept-pushes'
import { orderIdOf } from './push-status'

export const referenceOf = ({ reference, key }: Push): string => reference ?? key

export function noteOf(push: Push): string {
  const name = push.gateway === 'kenya' ? 'Mobile money payment' : 'Snippe mobile payment'
  return [`${name} ${referenceOf(push)}`, push.sale.note].filter(Boolean).join(' - ')
}

export const metadataOf = ({ provider, sale, sentAt, response }: KenyanPush) => ({
  provider,
  phone: sale.phone,
  initiatedAt: new Date(sentAt).toISOString(),
  response,
})

/** A push makes one payment, however often it is recorded, under the cashier who sent it. */
const identityOf = (push: Push) => ({
  amount: push.sale.amount,
  origin: push.origin,
  attribution: push.attribution,
  clientTxnId: clientTxnIdOf(referenceOf(push)),
})

/** Its lines name the ticket that is completed with it. */
export function recordPushSale(push: KnownPush): Promise<RecordedPayment> {
  const { sale, saleId } = push
  const { paymentType, paymentMethod, customerId, cartItems, discount, discountId, phone } = sale
  const goods = { cartItems, discountAmount: discount, discountId, saleId, isMoneyTaken: true }
  const details = { ...identityOf(push), ...goods, customerId }
  return answerInTime((onKept) =>
    push.gateway === 'kenya'
      ? recordMobileMoneyPayment({
          ...details,
          onKept,
          isPaid: true,
          provider: push.provider,
          reference: push.reference,
          phoneNumber: phone,
          orderId: orderIdOf(push),
          providerMetadata: metadataOf(push),
        })
      : recordMorePaymentOption({
          ...details,
          onKept,
          paymentType,
          selectedNetwork: paymentMethod,
          note: noteOf(push),
        }),
  )
}

export const recordUncounted = (
  push: Push,
  status: Parameters<typeof recordUncountedMoney>[0]['status'],
  advice: string,
) =>
  recordUncountedMoney({
    ...identityOf(push),
    customerId: push.sale.customerId,
    status,
    reference: referenceOf(push),
    paymentMethod: push.sale.paymentMethod,
    phone: push.sale.phone,
    advice: `${noteOf(push)}: ${advice}`,
  })
