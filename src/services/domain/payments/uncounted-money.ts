import { maskPhone } from '@/utils/mask-phone'

import { makeSale, type SaleDetails } from './make-sale'
import type { RecordedPayment } from './payment-record'
import { PAID_TWICE } from './second-payment'

interface UncountedMoney extends Omit<SaleDetails, 'cartItems' | 'saleId' | 'isMoneyTaken'> {
  /** Why it is no sale: never confirmed by its gateway, or a part of a split that was given up. */
  status: typeof PAID_TWICE | 'Unconfirmed' | 'Unfinished'
  reference: string
  paymentMethod: string
  phone?: string
  /** For whoever looks after it. */
  advice: string
}

/**
 * Money that somebody has to look after. It stands among the transactions, where its status keeps it out of all sums.
 * Answers as soon as it is kept on this device.
 */
export const recordUncountedMoney = (money: UncountedMoney): Promise<RecordedPayment> =>
  new Promise((onKept, reject) => {
    const { status, reference, paymentMethod, phone, advice, ...details } = money
    makeSale({
      ...details,
      isMoneyTaken: true,
      onKept,
      tag: 'recordUncountedMoney',
      payment: {
        reference,
        api_source: 'OTHER',
        payment_method: paymentMethod,
        product: phone ? `${paymentMethod} ${maskPhone(phone)}` : paymentMethod,
        mobile_no: phone ?? 'N/A',
        payment_status: status,
        callback_status: status,
        response_desc: advice,
      },
    }).catch(reject)
  })
