import { mobileMoneyGatewayService } from '@/services/domain/payments/kenya/gateway-service'
import {
  askForResult,
  pollForResult,
  pollPaymentStatus,
} from '@/services/domain/payments/kenya/payment-status'
import { kenyanProviderName, recordMobileMoneyPayment } from '@/services/domain/payments/kenya/record-payment'
import { currentSaleOrigin, type SaleOrigin } from '@/services/domain/payments/make-sale'
import { assertManualRecordedPaymentPolicy } from '@/services/domain/payments/payment-policy'
import { clientTxnIdOf, type RecordedPayment } from '@/services/domain/payments/payment-record'
import { assertSufficientLocalVariationStock } from '@/services/domain/payments/stock'
import { getCachedUserId } from '@/services/platform/database/engine'
import { appEvents } from '@/services/platform/events'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'
import { reasonOf } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

export interface KenyanSale {
  provider: string
  /** With the country's code. */
  phone: string
  /** With a split, of the part. */
  amount: number
  cartItems: CartLine[]
  customerId?: string
  discount?: number
  discountId?: string
}

/** A request to a customer's phone. It is noted on the device before it leaves: its answer may never come. */
export interface KenyanPush extends Pick<KenyanSale, 'provider' | 'phone' | 'amount'> {
  /** What it is to pay. */
  due: string
  reference: string
  initiatedAt: string
  /** Once the gateway has accepted it. */
  response?: Record<string, unknown>
  isPaid?: boolean
}

const key = () => scopedStorageKey('kenyan-push', getCachedUserId())

/** The next sale may be just like this one, and is to be paid all the same. */
export const forgetKenyanPush = (): void => void kvStorage.remove(key())

appEvents.on('CART_CLEARED', forgetKenyanPush)

/** Tells one sale, or part of a split, from the next. */
export function dueOf({ amount, cartItems }: Pick<KenyanSale, 'amount' | 'cartItems'>): string {
  const { isActive, checkoutSessionId, results } = useSplitPaymentStore.getState()
  const part = isActive && [checkoutSessionId, results.length]
  return JSON.stringify([amount, cartItems.map(({ id }) => id), part])
}

export const providerReferenceOf = ({ response }: KenyanPush): string =>
  String(response?.transactionId || response?.reference || '')

export const metadataOf = ({ provider, phone, initiatedAt, response }: KenyanPush) => ({
  provider,
  phone,
  initiatedAt,
  response,
})

const askAbout = (push: KenyanPush) =>
  askForResult({ ...push, provider_reference: providerReferenceOf(push) })

/** The last push for this sale, where another would charge the customer twice or record the sale twice. */
async function findStandingPush(due: string): Promise<KenyanPush | null> {
  const last = kvStorage.getJSON<KenyanPush>(key())
  if (last?.due !== due) return null
  const result = await askAbout(last)
  if (result) return result.isSuccess ? { ...last, isPaid: true } : null
  return last.response && !useSplitPaymentStore.getState().isActive ? last : null
}

/** Asks the customer's phone for the money, unless that is done already. Throws what the cashier is to read. */
export async function requestKenyanPayment(sale: KenyanSale): Promise<KenyanPush> {
  const { provider, phone, amount, cartItems } = sale
  if (provider !== 'airtel' && provider !== 'mpesa') throw new Error('Invalid payment provider')
  const due = dueOf(sale)
  const standing = await findStandingPush(due)
  if (standing) return standing

  // Whatever could refuse the sale does so before the customer is asked.
  const { isActive, results, totalAmount } = useSplitPaymentStore.getState()
  if (isActive) await assertManualRecordedPaymentPolicy('Split', totalAmount)
  if (results.length === 0) await assertSufficientLocalVariationStock(cartItems)

  const reference = `${provider.toUpperCase()}-${Date.now()}-${Math.floor(Math.random() * 10_000)}`
  const push = { provider, phone, amount, due, reference, initiatedAt: new Date().toISOString() }
  kvStorage.setJSON(key(), push)
  const answer = await (provider === 'airtel'
    ? mobileMoneyGatewayService.initiateAirtelCollection(phone, amount, reference)
    : mobileMoneyGatewayService.initiateMpesaCollection(phone, amount, reference))
  if (!answer.success) throw new Error(reasonOf(answer.error, 'Payment initiation failed'))
  const accepted = { ...push, response: answer.data }
  if (kvStorage.getJSON<KenyanPush>(key())?.reference === reference) kvStorage.setJSON(key(), accepted)
  return accepted
}

/** How long a cashier waits for the backend, once the sale is safe on this device. */
const PATIENCE_MS = 1400

/** One sale, however often it is called for a push. */
export function recordKenyanSale(
  { cartItems, customerId, discount, discountId }: KenyanSale,
  push: KenyanPush,
  origin: SaleOrigin = currentSaleOrigin(),
): Promise<RecordedPayment> {
  return new Promise((resolve, reject) => {
    const recording = recordMobileMoneyPayment({
      ...{ amount: push.amount, cartItems, customerId, discountAmount: discount, discountId, origin },
      provider: push.provider,
      phoneNumber: push.phone,
      reference: push.reference,
      orderId: providerReferenceOf(push),
      providerMetadata: metadataOf(push),
      clientTxnId: clientTxnIdOf(push.reference),
      isMoneyTaken: true,
      onKept: (kept) => resolve(withTimeLimit(recording, PATIENCE_MS, () => kept)),
    })
    recording.catch(reject)
  })
}

/** Brings the gateway's result onto the recorded sale. Answers what the cashier is to read unless it was paid. */
export async function followKenyanSale(push: KenyanPush, intervalMs?: number): Promise<string | null> {
  const { success, message } = await pollPaymentStatus(push.reference, undefined, intervalMs)
  if (success) return null
  return `${kenyanProviderName(push.provider)}: ${message || 'The payment failed.'}\n\nReference: ${push.reference}`
}

/** A part of a split has no status that could change later, so it counts only once it is paid. Throws otherwise. */
export async function waitForKenyanPart(push: KenyanPush, intervalMs?: number): Promise<void> {
  if (push.isPaid) return
  const { success, message } = await pollForResult(() => askAbout(push), undefined, intervalMs)
  if (!success) throw new Error(message || 'The payment failed.')
}
