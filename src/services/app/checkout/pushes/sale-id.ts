import { saleIdOf } from '@/services/domain/cart/cart-line'
import type { CartStore } from '@/services/domain/cart/cart-store'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { describePayment } from '@/services/domain/cart/whose-payment'
import type { showAlert } from '@/services/platform/device/alert'
import { kvStorage } from '@/services/platform/kv-storage'
import type { CartLine } from '@/types/cart'
import { toWholeUnits } from '@/utils/money'

import { thisRun } from '../this-run'
import { isPushOf, listPushes, type Push } from './kept-pushes'
import { ageOf } from './push-status'

/** A cashier who finds the cart empty after a restart rings it up again at once. */
const RUNG_UP_AGAIN_WITHIN_MS = 5 * 60_000

/** What the cashier has said after a restart. */
interface Answer {
  /** The lines' own id. */
  own: string
  /** The sale that they are. None is another customer's. */
  saleId: string | null
  run: string
}

// Kept: a split is finished after the next restart, too, with the lines that it was begun with.
const KEY = 'sales-rung-up-again'
const MOST_ANSWERS = 20
const listAnswers = () => kvStorage.getList<Answer>(KEY)
const findAnswer = (id: string) => listAnswers().find(({ own }) => own === id)

/** Which sale these lines are, also when they were rung up again after a restart. */
export function findSaleId(lines: readonly CartLine[]): string | null {
  const own = saleIdOf(lines)
  return own && (findAnswer(own)?.saleId ?? own)
}

/** Those that may yet pay for this sale, or a part of it. */
export function listPushesOf(lines: readonly CartLine[]): Push[] {
  const saleId = findSaleId(lines)
  return listPushes().filter((push) => isPushOf(push, saleId) && !push.refusedAt && !push.isSurplus)
}

/** Whoever takes other money for the same must know. Nothing where there are none. */
export const describeAsked = (pushes: readonly Push[]): string =>
  pushes.length === 0
    ? ''
    : `A phone may still pay ${pushes.map(({ sale }) => describePayment(sale)).join(' and ')}.`

/** Its sale went with the cart at a restart, and is not known to be rung up again. */
export const wasCutOff = (push: Push): boolean =>
  push.run !== thisRun &&
  !push.isSurplus &&
  !push.part &&
  !listAnswers().some(({ saleId, run }) => run === thisRun && saleId === push.saleId)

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
  pushes = listPushes(),
): void {
  const { items, total } = cart.getState()
  const own = saleIdOf(items)
  const push = pushes.find(
    (left) =>
      wasCutOff(left) &&
      ageOf(left) < RUNG_UP_AGAIN_WITHIN_MS &&
      findTicketIdOf(left.sale.cartItems) === findTicketIdOf(items) &&
      left.sale.amount <= toWholeUnits(total) &&
      containsGoods(items, left.sale.cartItems),
  )
  if (!own || findAnswer(own) || !push || push.saleId === own) return goOn()
  const answer = (saleId: string | null) => () => {
    kvStorage.setJSON(KEY, [...listAnswers(), { own, saleId, run: thisRun }].slice(-MOST_ANSWERS))
    goOn()
  }
  alert(
    'Same customer?',
    `Before the register closed, a customer was asked for ${describePayment(push.sale)} for the same goods. Is this cart theirs, rung up again?`,
    [
      { text: 'Another customer', onPress: answer(own) },
      { text: 'Same customer', onPress: answer(push.saleId) },
    ],
  )
}
