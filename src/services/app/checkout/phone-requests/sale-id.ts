import { saleIdOf } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { describePayment } from '@/services/domain/cart/whose-payment'
import type { showAlert } from '@/services/platform/device/alert'
import { kvStorage } from '@/services/platform/kv-storage'
import type { CartLine } from '@/types/cart'
import { toWholeUnits } from '@/utils/money'

import { thisRun } from '../this-run'
import { ageOf } from './request-status'
import { isRequestFor, listPhoneRequests, type PhoneRequest } from './stored-requests'

/** A cashier who finds the cart empty after a restart rings it up again at once. */
const RUNG_UP_AGAIN_WITHIN_MS = 5 * 60_000

/** What the cashier answered to "Same customer?" after a restart. */
interface Answer {
  /** The lines' own id. */
  own: string
  /** The sale that they belong to: their own id for another customer. */
  saleId: string | null
  run: string
}

// Stored: a split may go on after yet another restart, with the lines that it began with.
const KEY = 'sales-rung-up-again'
const MOST_ANSWERS = 20
const listAnswers = () => kvStorage.getList<Answer>(KEY)
const findAnswer = (id: string) => listAnswers().find(({ own }) => own === id)

/** Which sale these lines belong to, also when they were rung up again after a restart. */
export function findSaleId(lines: readonly CartLine[]): string | null {
  const own = saleIdOf(lines)
  return own && (findAnswer(own)?.saleId ?? own)
}

/** Those that may yet pay for this sale, or a part of it. */
export function listOpenRequests(lines: readonly CartLine[]): PhoneRequest[] {
  const saleId = findSaleId(lines)
  return listPhoneRequests().filter(
    (request) => isRequestFor(request, saleId) && !request.refusedAt && !request.isSurplus,
  )
}

/** For a cashier who is about to take other money for the same sale. Empty when no phone was asked. */
export const describeAsked = (requests: readonly PhoneRequest[]): string =>
  requests.length === 0
    ? ''
    : `A phone may still pay ${requests.map(({ sale }) => describePayment(sale)).join(' and ')}.`

/** A restart has emptied the cart of its sale, and no cashier has said that it was rung up again. */
export const wasCutOff = (request: PhoneRequest): boolean =>
  request.run !== thisRun &&
  !request.isSurplus &&
  !request.part &&
  !listAnswers().some(({ saleId, run }) => run === thisRun && saleId === request.saleId)

function containsGoods(lines: CartLine[], wanted: CartLine[]): boolean {
  const countOf = (all: CartLine[], id: string) =>
    all.reduce((sum, { variation_id, quantity }) => sum + (variation_id === id ? quantity : 0), 0)
  return wanted.every(({ variation_id: id }) => countOf(lines, id) >= countOf(wanted, id))
}

/**
 * A restart empties the cart while a phone may still pay for it. Whether a cart with the same goods is that sale, rung
 * up again, or the next customer's, only the cashier can see. Goes on at once when there is nothing to ask.
 */
export function askWhoseGoods(
  cart: CartStore,
  alert: typeof showAlert,
  goOn: () => void,
  requests = listPhoneRequests(),
): void {
  const { items, total } = cart.getState()
  const own = saleIdOf(items)
  const request = requests.find(
    (earlier) =>
      wasCutOff(earlier) &&
      ageOf(earlier) < RUNG_UP_AGAIN_WITHIN_MS &&
      findTicketIdOf(earlier.sale.cartItems) === findTicketIdOf(items) &&
      earlier.sale.amount <= toWholeUnits(total) &&
      containsGoods(items, earlier.sale.cartItems),
  )
  if (!own || findAnswer(own) || !request || request.saleId === own) return goOn()
  const answer = (saleId: string | null) => () => {
    kvStorage.setJSON(KEY, [...listAnswers(), { own, saleId, run: thisRun }].slice(-MOST_ANSWERS))
    goOn()
  }
  alert(
    'Same customer?',
    `Before the register closed, a customer was asked for ${describePayment(request.sale)} for the same goods. Is this cart theirs, rung up again?`,
    [
      { text: 'Another customer', onPress: answer(own) },
      { text: 'Same customer', onPress: answer(request.saleId) },
    ],
  )
}
