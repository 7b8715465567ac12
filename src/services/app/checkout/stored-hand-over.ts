import { describePayment, nameSale, titleFor } from '@/services/domain/cart/whose-payment'
import { currentSaleOrigin, type SaleOrigin } from '@/services/domain/payments/make-sale'
import { generateClientTxnId } from '@/services/domain/payments/payment-record'
import { backendNow } from '@/services/platform/backend-clock'
import { getCachedUserId } from '@/services/platform/database/engine'
import { appEvents } from '@/services/platform/events'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { useTeamStore } from '@/store/useTeamStore'

import { type PaymentSuccessParams, readPaymentSuccessParams } from './payment-success-params'
import { findSaleId } from './phone-requests/sale-id'
import { findDuePart, type PartOfSplit } from './phone-requests/stored-requests'
import type { Progress } from './progress'
import { findSplitOfSale } from './split-of-sale'
import { thisRun } from './this-run'

// Any app on an Android device can open an address of this one. So the address of the success screen carries only an
// id, and the payment itself is stored here under that id. It survives a reload. Until it is recorded it survives a
// sign-out too: the cashier has the money already.

export interface StoredHandOver {
  /** Also the identity of the sale that is recorded from it. */
  id: string
  params: PaymentSuccessParams
  /** Which sale it pays. */
  saleId: string | null
  /** The part of a split that it pays. */
  part: PartOfSplit | null
  /** ISO time at which the money was taken, by whom and where. */
  takenAt: string
  teamMemberId?: string
  origin: SaleOrigin
  /** Which start of the app took it: see `thisRun`. */
  run: string
  /** Once it is recorded: what the screen shows again after a reload. */
  outcome?: Progress
  /** Why it was not recorded. The cashier has yet to answer "Retry" or "Cancel". */
  refusal?: string
  /** Its screen is gone, and its address opens nothing. */
  isLeft?: boolean
}

type HandOverIdentity = Pick<StoredHandOver, 'id' | 'origin'>

const shownKey = (userId = getCachedUserId()) => scopedStorageKey('payment-success', userId)
const unrecordedKey = (userId: string | null) => `hand-overs:${userId}`

/** What a payment is for, and who takes it where. */
function circumstancesOf(params: PaymentSuccessParams) {
  const { pending, cartItems } = readPaymentSuccessParams(params)
  const saleId = findSaleId(cartItems)
  return {
    saleId,
    part: pending === 'split' ? findDuePart(findSplitOfSale(saleId)) : null,
    takenAt: backendNow().toISOString(),
    teamMemberId: useTeamStore.getState().currentTeamMember?.id,
    origin: currentSaleOrigin(),
  }
}

/** Earlier versions of the app stored one payment alone, recorded or not, without its circumstances. */
function findShown(userId = getCachedUserId()): StoredHandOver | null {
  const shown = kvStorage.getRecord<StoredHandOver>(shownKey(userId))
  return !shown || shown.origin
    ? shown
    : { ...circumstancesOf(shown.params), ...shown, run: 'earlier version' }
}

const isRecorded = ({ outcome, params }: StoredHandOver) =>
  Boolean(outcome) || readPaymentSuccessParams(params).pending === 'recorded'

const listUnrecorded = (userId: string | null) => kvStorage.getList<StoredHandOver>(unrecordedKey(userId))

/** In the list of the account that took it: somebody else may be signed in by now. */
function changeUnrecorded(
  { origin }: Pick<HandOverIdentity, 'origin'>,
  edit: (all: StoredHandOver[]) => StoredHandOver[],
): void {
  const edited = edit(listUnrecorded(origin.userId))
  if (edited.length > 0) kvStorage.setJSON(unrecordedKey(origin.userId), edited)
  else kvStorage.remove(unrecordedKey(origin.userId))
}

const updateUnrecorded = (handOver: HandOverIdentity, changes: Partial<StoredHandOver>): void =>
  changeUnrecorded(handOver, (all) =>
    all.map((one) => (one.id === handOver.id ? { ...one, ...changes } : one)),
  )

/** Payments that were refused go: this one is a new try, or they were given up. */
const saveUnrecorded = (handOver: StoredHandOver): void =>
  changeUnrecorded(handOver, (all) => [
    ...all.filter(({ id, refusal }) => !refusal && id !== handOver.id),
    handOver,
  ])

/** Stores a payment under an id, and answers that id. Only one recorded payment is stored, but all unrecorded ones. */
export function saveHandOver(params: PaymentSuccessParams, id = generateClientTxnId()): string {
  const handOver: StoredHandOver = { id, params, ...circumstancesOf(params), run: thisRun }
  if (isRecorded(handOver)) kvStorage.setJSON(shownKey(), handOver)
  else saveUnrecorded(handOver)
  return handOver.id
}

export function findHandOver(id: string | undefined): StoredHandOver | null {
  const handOver = [findShown(), ...listUnrecorded(getCachedUserId())].find((one) => one?.id === id)
  return handOver?.isLeft ? null : (handOver ?? null)
}

/** A reload of the screen shows the outcome again, unless a later payment has its screen open by now. */
export function saveOutcome(handOver: HandOverIdentity, outcome: Progress): void {
  const [saved, shown] = [findHandOver(handOver.id), findShown()]
  if (saved && !(shown && shown.takenAt > saved.takenAt)) kvStorage.setJSON(shownKey(), { ...saved, outcome })
  forgetHandOver(handOver)
}

/** For a payment that is recorded, or that the cashier has cancelled. */
export const forgetHandOver = (handOver: HandOverIdentity): void =>
  changeUnrecorded(handOver, (all) => all.filter(({ id }) => id !== handOver.id))

/** Its screen is open again. */
export function markSeen({ id }: HandOverIdentity): void {
  const shown = findShown()
  if (shown?.id === id) kvStorage.setJSON(shownKey(), { ...shown, run: thisRun })
}

/** The recorded payment whose screen was open when the app ended. */
export function findUnseen(): StoredHandOver | null {
  const shown = findShown()
  return shown && shown.run !== thisRun && isRecorded(shown) ? shown : null
}

/** From now on the payment's address opens nothing. Its recording may still be under way, and goes on. */
export function leaveHandOver(handOver: HandOverIdentity): void {
  if (findShown()?.id === handOver.id) kvStorage.remove(shownKey())
  updateUnrecorded(handOver, { isLeft: true })
}

export const saveRefusal = (handOver: HandOverIdentity, refusal: string): void =>
  updateUnrecorded(handOver, { refusal })

/** If the app ends during the retry, the next start records it. */
export const saveRetried = (handOver: StoredHandOver): void =>
  saveUnrecorded({ ...handOver, refusal: undefined })

/** Says whose payment it is. */
export async function noticeOfHandOver(
  { params, run }: StoredHandOver,
  title: string,
  outcome: string,
): Promise<[title: string, message: string]> {
  const payment = readPaymentSuccessParams(params)
  const whose = await nameSale(payment.cartItems)
  const when = run === thisRun ? '' : ', taken before the register closed,'
  return [titleFor(whose, title), `${describePayment(payment)} for "${whose}"${when} ${outcome}`]
}

/** What an earlier run has taken, and not recorded. */
export const listCutOff = (userId: string): StoredHandOver[] =>
  [findShown(userId), ...listUnrecorded(userId)].filter(
    (handOver) => handOver !== null && handOver.run !== thisRun && !isRecorded(handOver),
  ) as StoredHandOver[]

// Whoever clears the cart gives up the payments that were refused for it.
appEvents.on('CART_CLEARED', () =>
  changeUnrecorded({ origin: currentSaleOrigin() }, (all) => all.filter(({ refusal }) => !refusal)),
)
