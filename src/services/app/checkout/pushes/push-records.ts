import { recordMobileMoneyPayment } from '@/services/domain/payments/kenya/record-payment'
import { makeSale } from '@/services/domain/payments/make-sale'
import { clientTxnIdOf, type RecordedPayment } from '@/services/domain/payments/payment-record'
import { recordMorePaymentOption } from '@/services/domain/payments/record-sale'
import { maskPhone } from '@/utils/mask-phone'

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
  isMoneyTaken: true,
})

/** Its lines name the ticket that is completed with it. Only a Kenyan push is recorded before it is paid. */
export function recordPushSale(
  push: KnownPush,
  { withGoods = true, isPaid = true } = {},
): Promise<RecordedPayment> {
  const { paymentType, paymentMethod, customerId, cartItems, discount, discountId, phone } = push.sale
  const goods = withGoods && { cartItems, discountAmount: discount, discountId }
  const details = { ...identityOf(push), ...goods, customerId }
  return answerInTime((onKept) =>
    push.gateway === 'kenya'
      ? recordMobileMoneyPayment({
          ...{ ...details, onKept, isPaid, provider: push.provider, reference: push.reference },
          ...{ phoneNumber: phone, orderId: orderIdOf(push), providerMetadata: metadataOf(push) },
        })
      : recordMorePaymentOption({
          ...{ ...details, onKept, paymentType },
          ...{ selectedNetwork: paymentMethod, note: noteOf(push) },
        }),
  )
}

/** Money that somebody has to look after. It stands among the transactions, where its status keeps it out of all sums. */
export const recordUncounted = (push: Push, status: 'Paid Twice' | 'Unconfirmed', advice: string) =>
  answerInTime((onKept) =>
    makeSale({
      ...identityOf(push),
      onKept,
      tag: 'recordUncounted',
      payment: {
        reference: referenceOf(push),
        api_source: 'OTHER',
        payment_method: push.sale.paymentMethod,
        product: `${push.sale.paymentMethod} ${maskPhone(push.sale.phone)}`,
        mobile_no: push.sale.phone,
        payment_status: status,
        callback_status: status,
        response_desc: `${noteOf(push)}: ${advice}`,
      },
    }),
  )
