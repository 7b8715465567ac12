import { describePayment, nameSale, titleFor } from '@/services/domain/cart/whose-payment'
import { type SaleOrigin, currentSaleOrigin } from '@/services/domain/payments/make-sale'
import { generateClientTxnId } from '@/services/domain/payments/payment-record'
import { backendNow } from '@/services/platform/backend-clock'
import { getCachedUserId } from '@/services/platform/database/engine'
import { appEvents } from '@/services/platform/events'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { useTeamStore } from '@/store/useTeamStore'

import { type PaymentSuccessParams, readPaymentSuccessParams } from './payment-success-params'
import { findDuePart, type PartOfSplit } from './pushes/kept-pushes'
import { findSaleId } from './pushes/sale-id'
import type { Progress } from './progress'
import { findSplitOfSale } from './split-of-sale'
import { thisRun } from './this-run'

// Anybody can write an address, and on Android any app can send one. So a payment reaches its success screen on the
// device, and the address carries only the id under which it waits there. It outlasts a reload, not a sign-out. Until
// it is recorded it outlasts that too: the cashier has the money, and the app may end before the screen is there.

export interface KeptHandOver {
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
  run: string
  /** Once its money is safe: a reload shows this, and works nothing out again. */
  outcome?: Progress
  /** Why it was not recorded. Whoever took the money has yet to say what is to become of it. */
  refusal?: string
  /** Its screen is gone, and its address opens nothing. */
  isLeft?: boolean
}

type Known = Pick<KeptHandOver, 'id' | 'origin'>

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

/** Earlier versions of the app kept one payment alone, recorded or not, without its circumstances. */
function findShown(userId = getCachedUserId()): KeptHandOver | null {
  const kept = kvStorage.getRecord<KeptHandOver>(shownKey(userId))
  return !kept || kept.origin ? kept : { ...circumstancesOf(kept.params), ...kept, run: 'earlier version' }
}

const isRecorded = ({ outcome, params }: KeptHandOver) =>
  Boolean(outcome) || readPaymentSuccessParams(params).pending === 'recorded'

const listUnrecorded = (userId: string | null) => kvStorage.getList<KeptHandOver>(unrecordedKey(userId))

/** Somebody else may have signed in since it was handed over. */
function changeUnrecorded(
  { origin }: Pick<Known, 'origin'>,
  edit: (kept: KeptHandOver[]) => KeptHandOver[],
): void {
  const edited = edit(listUnrecorded(origin.userId))
  if (edited.length > 0) kvStorage.setJSON(unrecordedKey(origin.userId), edited)
  else kvStorage.remove(unrecordedKey(origin.userId))
}

const updateUnrecorded = (known: Known, changes: Partial<KeptHandOver>): void =>
  changeUnrecorded(known, (all) => all.map((kept) => (kept.id === known.id ? { ...kept, ...changes } : kept)))

/** In place of what was refused before: that was another try, or has been given up. */
const keepUnrecorded = (handOver: KeptHandOver): void =>
  changeUnrecorded(handOver, (all) => [
    ...all.filter(({ id, refusal }) => !refusal && id !== handOver.id),
    handOver,
  ])

/** Takes the place of the one before, unless that is still to be recorded. Answers its id. */
export function keepHandOver(params: PaymentSuccessParams, id = generateClientTxnId()): string {
  const handOver: KeptHandOver = { id, params, ...circumstancesOf(params), run: thisRun }
  if (isRecorded(handOver)) kvStorage.setJSON(shownKey(), handOver)
  else keepUnrecorded(handOver)
  return handOver.id
}

export function findHandOver(id: string | undefined): KeptHandOver | null {
  const kept = [findShown(), ...listUnrecorded(getCachedUserId())].find((one) => one?.id === id)
  return kept?.isLeft ? null : (kept ?? null)
}

/** A reload shows it, unless a later payment is shown by now. */
export function keepOutcome(known: Known, outcome: Progress): void {
  const [kept, shown] = [findHandOver(known.id), findShown()]
  if (kept && !(shown && shown.takenAt > kept.takenAt)) kvStorage.setJSON(shownKey(), { ...kept, outcome })
  forgetHandOver(known)
}

/** It is recorded, and its outcome is told in another way. */
export const forgetHandOver = (known: Known): void =>
  changeUnrecorded(known, (all) => all.filter(({ id }) => id !== known.id))

/** Its screen is there again. */
export function markSeen({ id }: Known): void {
  const shown = findShown()
  if (shown?.id === id) kvStorage.setJSON(shownKey(), { ...shown, run: thisRun })
}

/** The payment whose screen nobody has left, when the app has ended beneath it. */
export function findUnseen(): KeptHandOver | null {
  const shown = findShown()
  return shown && shown.run !== thisRun && isRecorded(shown) ? shown : null
}

/** Its address opens nothing from now on, but its record may still be under way. */
export function leaveHandOver(known: Known): void {
  if (findShown()?.id === known.id) kvStorage.remove(shownKey())
  updateUnrecorded(known, { isLeft: true })
}

export const keepRefusal = (known: Known, refusal: string): void => updateUnrecorded(known, { refusal })

/** The money is as good as taken again: the next start records it if the app ends first. */
export const keepRetried = (handOver: KeptHandOver): void =>
  keepUnrecorded({ ...handOver, refusal: undefined })

/** Says whose payment it is. */
export async function noticeOfHandOver(
  { params, run }: KeptHandOver,
  title: string,
  outcome: string,
): Promise<[title: string, message: string]> {
  const payment = readPaymentSuccessParams(params)
  const whose = await nameSale(payment.cartItems)
  const when = run === thisRun ? '' : ', taken before the register closed,'
  return [titleFor(whose, title), `${describePayment(payment)} for "${whose}"${when} ${outcome}`]
}

/** Of an earlier run, which has ended before they were recorded. */
export const listCutOff = (userId: string): KeptHandOver[] =>
  [findShown(userId), ...listUnrecorded(userId)].filter(
    (kept) => kept !== null && kept.run !== thisRun && !isRecorded(kept),
  ) as KeptHandOver[]

// Its sale has ended in another way, or was given up.
appEvents.on('CART_CLEARED', () =>
  changeUnrecorded({ origin: currentSaleOrigin() }, (all) => all.filter(({ refusal }) => !refusal)),
)
