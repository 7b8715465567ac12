/*
 * Carries out a waiter's orders on the app's own services, in a process that a station starts and
 * may have to start again. Each order goes through one switch, and its result is sent back
 * together with the alerts that were read meanwhile. The user, the menu and the cart are held in
 * memory, so "open" must be the first order of each process. Tickets and cart lines are turned
 * into one common shape, which lets the conductor compare them with the backend's.
 */
import '../../bench/node-variants'
import '../register-settings'

import { refuseIfClosed } from '@/components/sale/chargeable-ticket'
import { saveAsTicket, updateTicket } from '@/services/app/cart-tickets'
import { refreshCatalogSnapshot } from '@/services/app/catalog-snapshot-service'
import { recordAtOnce } from '@/services/app/checkout/record-at-once'
import { findTicketInTime } from '@/services/app/latest-ticket'
import { createCart } from '@/services/domain/cart/cart-store'
import { paymentContextOf } from '@/services/domain/cart/payment-context'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { ticketService } from '@/services/domain/ticket-service'
import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import { executeSelectQuery, updateCurrentUserId } from '@/services/platform/database/engine'
import { alertQueue, answerAlert } from '@/services/platform/device/alert-queue'
import { supabase } from '@/services/platform/supabase'
import { syncService } from '@/services/sync/sync-run'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { CartLine } from '@/types/cart'
import type { Location } from '@/types/location'
import type { TicketWithItems } from '@/types/ticket'
import { isNoAnswer } from '@/utils/errors'

import { anItem, aVariation } from '../catalog'
import { answerOrders } from '../answer-orders'
import { connect } from '../mishaps'
import {
  cheese,
  type Dish,
  dishOf,
  type Line,
  type NewLine,
  type Order,
  plainDishOf,
  type Recalled,
  type SeenTicket,
} from './orders'

// A register of the evening: its conductor says what the waiter at it does.

let userId = ''
/**
 * Empty until "open" has come. Dishes are named and rung up by looking them up here.
 */
let menu: Dish[] = []
let cart = createCart()

/**
 * Nothing is set before the sign-in has succeeded, so a failed one throws with the menu and the
 * user still empty. Afterwards the database engine and the stores are each told separately who
 * works where.
 */
async function open(order: Extract<Order, { do: 'open' }>) {
  const { email, password, locationId } = order
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
  menu = order.menu
  updateCurrentUserId(userId)
  useAuthStore.getState().setUser(data.user)
  useLocationStore.setState({ currentLocation: { id: locationId, name: 'Market Street' } as Location })
  usePosRuntimePolicyStore.setState((state) => ({
    decision: { ...state.decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
}

// What the waiter sees

const seenLine = (line: TicketWithItems['items'][number]): Line => ({
  id: line.id,
  dish: dishOf(menu, line.item_id, line.modifiers),
  quantity: line.quantity,
  note: line.note ?? '',
  total: line.total_price,
  isServed: line.status === 'completed',
})

const seenTicket = (ticket: TicketWithItems): SeenTicket => ({
  id: ticket.id,
  name: ticket.ticket_name ?? '',
  status: ticket.status,
  total: ticket.total_amount,
  lines: ticket.items.map(seenLine),
})

/**
 * The same shape as a stored line, except that a line in the cart is shown as not served, whatever
 * it was on its ticket.
 */
const cartLine = (line: CartLine): Line => ({
  id: line.id,
  dish: dishOf(menu, line.item_id, line.modifiers),
  quantity: line.quantity,
  note: line.note ?? '',
  total: line.totalPrice,
  isServed: false,
})

const linesInCart = () => cart.getState().items.map(cartLine)

const recalled = (): Recalled => ({ name: cart.getState().currentTicketName ?? '', lines: linesInCart() })

/** From the file alone, unless the backend is to be asked. */
const listOpen = async (isOnline?: boolean) =>
  (await ticketService.fetchTicketsByStatusCacheFirst(userId, 'active', undefined, undefined, isOnline)).map(
    seenTicket,
  )

/**
 * The dish must be on the menu by its plain name, or the lookup throws. If the full name differs
 * from the plain one, the line is added with cheese.
 */
function ringUp({ dish, quantity, note }: NewLine) {
  const name = plainDishOf(dish)
  const { id, variationId, price } = menu.find((one) => one.name === name)!
  // Goes only into the item handed to the cart. The stock in the register's file is another
  // matter, and is read by "stock".
  const stock = { track_stock: true, stock_quantity: 1000 }
  const variation = aVariation({ ...stock, id: variationId, item_id: id, price })
  const item = anItem({ ...stock, id, name, price, variations: [variation] })
  // The items are taken before the adding, so that the new line can be told by its id afterwards.
  const { items, addItem, updateItemNote } = cart.getState()
  addItem(item, variation, quantity, dish === name ? [] : [cheese])
  // None is new when the same dish was rung up just before: the units join that line.
  const added = cart.getState().items.find((line) => !items.some((one) => one.id === line.id))
  if (note && added) updateItemNote(added.id, note)
}

/** A waiter presses the button again when no answer came. */
async function persist<Result>(press: () => Promise<Result>, tries = 4): Promise<Result> {
  try {
    return await press()
  } catch (error) {
    // Only a missing answer is worth another press; a refusal is thrown on at once. With four
    // tries, three answers may be missing and the fourth press still counts, while a fourth
    // failure is thrown. The backend may have done its part already, so the action must bear being
    // repeated.
    if (!isNoAnswer(error) || tries === 1) throw error
    return persist(press, tries - 1)
  }
}

/**
 * Alerts since they were last taken. Whoever takes them first has them: those that go into an
 * error are not told again beside the answer.
 */
let read: string[] = []

/** A save goes on only when its question is answered. The waiter declines, and rings up anew what is still wanted. */
alertQueue.subscribe(({ alerts: [alert] }) => {
  // The list can be empty when the queue reports a change, and then there is nothing to answer.
  if (!alert) return
  // Kept before it is answered, so that the text is there when the save that asked goes on.
  read.push(`${alert.title}: ${alert.message}`)
  answerAlert(alert.id, alert.buttons[0]!)
})

function takeAlerts(): string[] {
  const alerts = read
  read = []
  return alerts
}

async function save(name: string) {
  // The cart itself knows whether it came from a stored ticket. If so that ticket is changed,
  // otherwise a new one is made, whose id the conductor learns from the result.
  const write = cart.getState().currentTicketId ? updateTicket : saveAsTicket
  const stored = await write(cart, { name })
  // A save that was called off gives nothing back and does not throw. Its reason is in the alerts,
  // so they become the error.
  if (!stored) throw new Error(takeAlerts().join(' '))
  return { ticketId: stored.ticket.id }
}

async function pay(clientTxnId: string) {
  const { currentTicketId } = cart.getState()
  // A cart that was never saved has no ticket id, and is paid without this check. A closed ticket
  // is refused before any payment is recorded.
  const ticket = currentTicketId && (await findTicketInTime(currentTicketId))
  if (ticket && refuseIfClosed(ticket)) throw new Error(takeAlerts().join(' '))
  // Taken before the payment is recorded, because the cart is handed over for that. The amount
  // returned is the one that was charged, whatever becomes of the cart.
  const sale = paymentContextOf(cart.getState())
  // The conductor chooses the transaction id, which lets it find the payment in the backend's
  // books later.
  const reference = `CASH-${clientTxnId}`
  await recordAtOnce(sale, cart, (details) => storeCashPaymentInfo({ ...details, reference, clientTxnId }))
  return { amount: sale.amount }
}

/**
 * The snapshot goes to the database, and publishing does nothing here.
 */
const refreshCatalog = (owner: string, locationId: string) =>
  refreshCatalogSnapshot(owner, locationId, { commit: commitCatalogSnapshot, publish: () => undefined })

async function carryOut(order: Order): Promise<unknown> {
  const { getState } = cart
  switch (order.do) {
    case 'open':
      return open(order)
    case 'connect':
      return connect(order.isOnline)
    case 'sync':
      // A failed sync gives false and no error. Whether something still waits is not told by this
      // result but by the answer's own flag.
      return syncService.syncDataForUser(userId, refreshCatalog).catch(() => false)
    case 'look':
      // Leaves it to the service whether to ask the backend, unlike "glance", which passes false
      // and stays with the file.
      return listOpen()
    case 'glance':
      return listOpen(false)
    case 'recall':
      // Null when the ticket could not be recalled. Otherwise the lines are read back from the
      // cart, as the waiter sees them there.
      return (await getState().recallOrder(order.ticketId)) ? recalled() : null
    case 'ring up':
      order.lines.forEach(ringUp)
      return linesInCart()
    case 'change':
      // Compared with undefined, so that an empty note and a quantity of 0 are passed on as
      // changes too.
      if (order.note !== undefined) getState().updateItemNote(order.lineId, order.note)
      if (order.quantity !== undefined) getState().updateItemQuantity(order.lineId, order.quantity)
      return linesInCart()
    case 'clear':
      return getState().clearCart()
    case 'save':
      return save(order.name)
    case 'pay':
      return pay(order.clientTxnId)
    case 'merge':
      await ticketService.mergeTickets(order)
      return
    case 'split':
      await ticketService.splitTicket(order)
      return
    case 'void': {
      const reason = { voidReasonCode: 'customer_left', voidReasonNote: null, voidedBy: null }
      return ticketService.updateTicketStatus(order.ticketId, 'void', reason)
    }
    case 'serve':
      // Repeating is harmless to the outcome: a line set to completed twice is still completed.
      // The same goes for assigning a ticket to the same member.
      return persist(() => ticketService.updateTicketItemStatus(order.lineId, 'completed'))
    case 'assign':
      return persist(() => ticketService.assignTicket(order.ticketId, order.memberId))
    case 'stock':
      // From the register's own file. The names of the columns match what the backend is asked
      // for, so both can be counted in the same way.
      return executeSelectQuery('SELECT id, stock_quantity AS stock FROM pos_variations')
  }
}

answerOrders(carryOut, () => ({ told: takeAlerts() }))
