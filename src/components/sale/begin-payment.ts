import { describeAsked, listOpenRequests } from '@/services/app/checkout/phone-requests/sale-id'
import { findSplitOfSale } from '@/services/app/checkout/split-of-sale'
import { linesBeyond } from '@/services/domain/cart/cart-line'
import { loadedLinesOf } from '@/services/domain/cart/ticket-lines'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { listAddedQuantities } from '@/services/domain/ticket-service/line-comparison'
import { haveTicketItemsChanged } from '@/services/domain/ticket-service/line-keys'
import { showAlert } from '@/services/platform/device/alert'
import { formatMoney } from '@/store/format-currency'
import {
  findSplit,
  paidAmountOf,
  type SplitPayment,
  useSplitPaymentStore,
} from '@/store/useSplitPaymentStore'
import type { CartLine, PaymentContext } from '@/types/cart'
import type { TicketLineInput } from '@/types/ticket'
import { toCents } from '@/utils/money'

import { continueSplit } from './cart/useSplitContinuation'
import { listOf } from './cart/whose-order'

/** What is to be charged now. */
interface Sale {
  /** For a ticket, the ticket's id. */
  id: string | null
  items: readonly TicketLineInput[]
  amount: number
  /** The cart's lines, when they are what is charged. */
  inCart?: readonly CartLine[]
}

/** The sale's split payment. None if the lines or the amount have changed since it was begun. */
export function findSplitFor({ id, items, amount }: Sale): SplitPayment | undefined {
  const split = findSplitOfSale(id)
  if (!split || toCents(split.totalAmount) !== toCents(amount)) return undefined
  return haveTicketItemsChanged(split.ctx?.cartItems ?? [], items) ? undefined : split
}

/** What the split leaves out, since it goes on as it was begun. */
function describeRest({ ctx }: SplitPayment, { items, inCart }: Pick<Sale, 'items' | 'inCart'>): string {
  const charged = ctx?.cartItems ?? []
  const added = linesBeyond(inCart ?? [], charged)
  const loaded = loadedLinesOf(charged)
  const onTicket = inCart?.flatMap(({ name, ticketLine }) => (ticketLine ? { ...ticketLine, name } : []))
  // By a merge, or at another register
  const addedThere = loaded.length > 0 ? listAddedQuantities(loaded, onTicket ?? items) : []
  const tell = (lines: readonly TicketLineInput[], where: string) =>
    lines.length > 0 ? `\n\nIf you continue, what was added since (${listOf(lines)}) ${where}.` : ''
  return tell(addedThere, 'goes on a new ticket') + tell(added, 'stays in the cart, to be charged after that')
}

/**
 * Asks whether an unfinished split goes on. If it is dropped, `afterDrop` runs once the cashier has read what to give
 * back.
 */
export function askToFinish(
  split: SplitPayment,
  goOn: () => void,
  afterDrop?: () => void,
  sale: Pick<Sale, 'items' | 'inCart'> = { items: [] },
): void {
  const { checkoutSessionId: splitId, ctx } = split
  const taken = paidAmountOf(split)
  const goods = listOf(ctx?.cartItems ?? [])
  const paidFor = findTicketIdOf(ctx?.cartItems) ? 'this ticket' : goods || 'an earlier sale'
  const asked = describeAsked(listOpenRequests(ctx?.cartItems ?? []).filter(({ part }) => part))
  const stillAsked = asked && `\n\n${asked} If the sale is dropped, this is to be given back too.`
  /** A phone may pay the rest while the question is open. */
  const unlessPaid = (step: () => void) => () => findSplit(splitId) && step()
  showAlert(
    'Split payment in progress',
    `${formatMoney(taken)} has been taken for ${paidFor}, which is not finished: ${formatMoney(split.totalAmount - taken)} is still due. Continue with that sale, or drop it? When dropped, this money stands among the transactions as "Unfinished".${describeRest(split, sale)}${stillAsked}`,
    [
      { text: 'Cancel', style: 'cancel' },
      {
        text: 'Drop',
        style: 'destructive',
        // The next payment sheet would cover what is to be given back, and to whom.
        onPress: unlessPaid(() => useSplitPaymentStore.getState().giveUp(afterDrop, splitId)),
      },
      {
        text: 'Continue',
        onPress: unlessPaid(() => {
          useSplitPaymentStore.getState().takeUp(splitId)
          goOn()
        }),
      },
    ],
  )
}

interface Payment {
  sale: Sale
  /** Asks for the whole of it. */
  begin: () => void
  /** Asks for the next part of its split. */
  collect: (payment: PaymentContext) => void
}

/**
 * Charges the sale, or goes on with its split. Another sale's split is set aside first: the payment sheets always
 * charge the split that is open.
 */
export function beginPayment({ sale, begin, collect }: Payment): void {
  const { takeUp, setAside } = useSplitPaymentStore.getState()
  const split = findSplitOfSale(sale.id)
  const goOn = () => continueSplit(collect)
  if (split && findSplitFor(sale)) {
    takeUp(split.checkoutSessionId)
    return goOn()
  }
  setAside()
  if (split && split.results.length > 0) askToFinish(split, goOn, begin, sale)
  else begin()
}
