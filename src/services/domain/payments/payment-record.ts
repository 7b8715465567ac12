import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

import { type paymentProviders, providerNames } from '@/constants/payment-methods'
import { settings } from '@/constants/settings'
import { randomUUID } from '@/services/platform/device/random'
import { supabaseUrl } from '@/services/platform/supabase'
import { withoutNoise } from '@/utils/numbers'
import { uuidOf } from '@/utils/uuid-of'

/** A sale as its recorder answers it. */
export interface RecordedPayment {
  id: number
  reference: string
  /** The id is this device's own: the backend does not have the sale yet and will give it another number. */
  isLocal: boolean
  /** Another payment had paid the sale already: this money is to be given back. */
  isSecond?: boolean
}

export type CreditSaleStatus = 'unpaid' | 'partial' | 'paid'
export type PaymentStatus = 'completed' | 'Success' | 'Pending' | CreditSaleStatus

export type PaymentApiSource =
  | 'TERMINAL'
  | 'CARD_PAYMENT'
  | 'QUENDARIX'
  | 'SPLIT'
  | 'CREDIT_SALE'
  | 'CHEQUE'
  | 'OTHER'
  | 'GIFT_CERTIFICATE'
  | 'COMPLIMENTARY'
  | 'LIPA_NAMBA'
  | 'DELIVERY_SERVICE'
  | 'MOBILE_MONEY_GATEWAY'

// Providers

export interface PaymentProvider {
  name: string
  id: number
}

export const CASH_PROVIDER: PaymentProvider = { name: 'Cash', id: 9 }

export const CARD_PROVIDERS = {
  VISA: { name: 'Visa', id: 6 },
  MASTERCARD: { name: 'MasterCard', id: 7 },
  GENERIC: { name: 'Card', id: 8 },
} satisfies Record<string, PaymentProvider>

export const getCardProvider = (cardType: string): PaymentProvider =>
  Object.hasOwn(CARD_PROVIDERS, cardType)
    ? CARD_PROVIDERS[cardType as keyof typeof CARD_PROVIDERS]
    : CARD_PROVIDERS.GENERIC

/** Without the residue that fractions leave, such as 10.199999999999996. */
export const difference = (amount: number, less: number): number => withoutNoise(amount - less)

export const creditStandingOf = (
  total: number,
  paid: number,
): { balance: number; status: CreditSaleStatus } => ({
  balance: Math.max(0, difference(total, paid)),
  status: paid <= 0 ? 'unpaid' : paid >= total ? 'paid' : 'partial',
})

// What the customer handed over

export const describeTender = (tendered: number, amount: number): string =>
  `Amount tendered: ${tendered}, Change: ${difference(tendered, amount)}`

/** The customer's change, as `describeTender` writes it; 0 for any other text. */
export const changeIn = (description?: string | null): number =>
  Number(/^Amount tendered: .+, Change: (\d+(\.\d+)?)$/.exec(description ?? '')?.[1] ?? 0)

// References

const randomBelow = (limit: number) => Math.floor(Math.random() * limit)

export const generateUniqueReference = (): string =>
  `REZ${String(Date.now()).slice(-10)}${String(randomBelow(10_000)).padStart(4, '0')}`

export const generatePrefixedReference = (prefix: 'MORE' | 'SPLIT'): string =>
  `${prefix}-${Date.now()}-${randomBelow(1000)}`

/** The identity of a sale: made before the first try to record it, and the same at every further one. */
export const generateClientTxnId = (): string => randomUUID()

/** The same id for the same reference, so that each try to record a sale has the same identity. */
export const clientTxnIdOf = uuidOf

// What the mobile-money gateway wants to see

export const formatDate = (date: Date): string =>
  [
    String(date.getDate()).padStart(2, '0'),
    String(date.getMonth() + 1).padStart(2, '0'),
    date.getFullYear(),
  ].join('-')

export const generateHash = (username: string, date: Date): string =>
  bytesToHex(md5(utf8ToBytes(`${username}|${formatDate(date)}`)))

/** For one payment. The gateway must be sent this same `callback`: its token proves that a call is the gateway's. */
export const gatewayColumns = (now: Date) => ({
  callback: `${supabaseUrl}/functions/v1/payment-callback?token=${randomUUID()}`,
  hash: generateHash(settings.gatewayClientUsername, now),
  client_username: settings.gatewayClientUsername,
})

/** The column holds whole numbers, while a gateway may answer with any text. */
export const toResponseCode = (code: unknown): number | null =>
  /^-?\d{1,9}$/.test(String(code)) ? Number(code) : null

// Payments that the shop takes without a gateway, and only notes here

const methodsOf = (api_source: PaymentApiSource, group: keyof typeof paymentProviders) =>
  Object.fromEntries(providerNames(group).map((name) => [name, { payment_method: name, api_source }]))

const manualPayments: Record<string, { payment_method: string; api_source: PaymentApiSource }> = {
  Cheque: { payment_method: 'cheque', api_source: 'CHEQUE' },
  'Other Gift Card or Certificate': { payment_method: 'Gift or Certificate', api_source: 'GIFT_CERTIFICATE' },
  Complimentary: { payment_method: 'complimentary', api_source: 'COMPLIMENTARY' },
  ...methodsOf('LIPA_NAMBA', 'lipaNamba'),
  ...methodsOf('CARD_PAYMENT', 'card'),
  ...methodsOf('DELIVERY_SERVICE', 'deliveryService'),
}

export function manualPaymentColumns(paymentType: string, selectedNetwork?: string | null) {
  if (paymentType === 'Lipa Namba / Till Number')
    return { payment_method: selectedNetwork || 'Lipa Namba', api_source: 'LIPA_NAMBA' as const }
  return Object.hasOwn(manualPayments, paymentType)
    ? manualPayments[paymentType]!
    : { payment_method: 'others', api_source: 'OTHER' as const }
}

// Credit sales

interface Credit {
  total: number
  paid: number
  note: string
  dueDate: string | null
  /** ISO time of the sale. */
  date: string
}

export function creditSaleColumns({ total, paid, note, dueDate, date }: Credit) {
  const { balance, status: payment_status } = creditStandingOf(total, paid)
  return {
    payment_status,
    callback_status: payment_status === 'paid' ? 'Success' : 'Pending',
    response_desc: note || `Credit sale - Balance: ${balance}`,
    provider_metadata: {
      credit_sale: true,
      total_amount: total,
      amount_paid: paid,
      balance_due: balance,
      customer_note: note,
      due_date: dueDate,
      payment_history: [{ amount: paid, date, method: paid > 0 ? 'initial_payment' : 'no_payment' }],
    },
  }
}
