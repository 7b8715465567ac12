import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import type { PaidPart } from '@/services/domain/payments/split-methods'

/** A recorded sale as a whole. With a split that is more than the part that was paid last. */
export interface RecordedSale {
  /** Null while parts of it are due, and when it was recorded earlier and cannot be found now. */
  payment: RecordedPayment | null
  /** As receipts show it. */
  reference: string
  amount: number
  paymentMethod: string
  /** The sale goes on: a part of it was paid, or was paid twice. */
  isPart?: boolean
  /** While parts are due: what was paid so far, and the rest. */
  standing?: PaidPart[]
}

/** How far a payment's recording has come. */
export interface Progress {
  step: 'recording' | 'part paid' | 'recorded' | 'failed'
  /** First as this device has saved it, then with the backend's number. */
  sale?: RecordedSale
  /** Of the sale's automatic receipt record. */
  receiptId?: string
}
