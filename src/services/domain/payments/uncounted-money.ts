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
 * Records money that is no sale and that somebody has to sort out. It is listed among the transactions, but its status
 * leaves it out of all sums. Resolves as soon as it is saved on this device.
 */
export const recordUncountedMoney = (money: UncountedMoney): Promise<RecordedPayment> =>
  new Promise((onSaved, reject) => {
    const { status, reference, paymentMethod, phone, advice, ...details } = money
    makeSale({
      ...details,
      isMoneyTaken: true,
      onSaved,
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
