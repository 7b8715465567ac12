import '../../bench/node-variants'
import './no-screen'
import '../register-settings'

import { settings } from '@/constants/settings'
import { refreshCatalogSnapshot } from '@/services/app/catalog-snapshot-service'
import { takeUpPayments } from '@/services/app/checkout/cut-off-payments'
import { findHandOver, saveHandOver } from '@/services/app/checkout/stored-hand-over'
import { type PaymentSuccessParams, sanitizeParams } from '@/services/app/checkout/payment-success-params'
import { checkPhoneRequests } from '@/services/app/checkout/phone-requests/follow-requests'
import { payByKenyanPhone } from '@/services/app/checkout/phone-requests/kenyan-phone'
import { listPhoneRequests, updatePhoneRequest } from '@/services/app/checkout/phone-requests/stored-requests'
import { type WaitingSheet, waitingSheets } from '@/services/app/checkout/phone-requests/paid-request'
import { askWhoseGoods } from '@/services/app/checkout/phone-requests/sale-id'
import { payBySnippePhone } from '@/services/app/checkout/phone-requests/snippe-phone'
import { recordAtOnce } from '@/services/app/checkout/record-at-once'
import { createRecording } from '@/services/app/checkout/recording'
import { createCart } from '@/services/domain/cart/cart-store'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { paymentContextOf } from '@/services/domain/cart/payment-context'
import type { SaleDetails } from '@/services/domain/payments/make-sale'
import { generateClientTxnId, generateUniqueReference } from '@/services/domain/payments/payment-record'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { LINE_WIDTH } from '@/services/domain/printing/layouts/formats'
import { receiptText } from '@/services/domain/printing/print-routing'
import { describeSale, toPrinted } from '@/services/domain/receipt-service/sold-receipt'
import { fetchTransactions } from '@/services/domain/transactions/backend-sales'
import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import { executeSelectQuery, updateCurrentUserId } from '@/services/platform/database/engine'
import { alertQueue, answerAlert, queueAlert } from '@/services/platform/device/alert-queue'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { syncService } from '@/services/sync/sync-run'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { listSplits, type SplitPayment, useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartCustomer, CartLine, PaymentContext } from '@/types/cart'
import type { Location } from '@/types/location'
import type { Tax } from '@/types/tax'
import { messageOf } from '@/utils/errors'

import { anItem, aVariation } from '../catalog'
import { answerOrders } from '../answer-orders'
import { connect } from '../mishaps'
import { until } from '../until'
import type { ByHand, Dish, Order, Sale, Seen } from './orders'

// The register of the day: its conductor says what the cashier does.

let userId = ''
let menu: Dish[] = []
export const cart = createCart()
const till = { cart, alert: queueAlert }

/** What a program that imports this one can do besides, by the names of its orders. */
export const furtherOrders: Record<string, (order: never) => Promise<unknown>> = {}
const splitNow = useSplitPaymentStore.getState

const taxes = [
  { id: 'VAT', name: 'VAT', rate: 18, collection_method: 'inclusive' },
  { id: 'Levy', name: 'Levy', rate: 2.5, collection_method: 'additive' },
] as Tax[]

async function open(order: Extract<Order, { do: 'open' }>) {
  const { email, password, locationId, kenyanGatewayUrl } = order
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
  menu = order.menu
  Object.assign(settings.kenyanGateway, { baseUrl: kenyanGatewayUrl })
  Object.assign(settings.kenyanGateway.auth, { presetAccessToken: 'token', presetApiKey: 'key' })
  updateCurrentUserId(userId)
  useAuthStore.getState().setUser(data.user)
  useLocationStore.setState({ currentLocation: { id: locationId, name: 'Market Street' } as Location })
  usePosRuntimePolicyStore.setState((state) => ({
    decision: { ...state.decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
  const links = menu.flatMap(({ id, taxes: own }) => own.map((tax_id) => ({ item_id: id, tax_id })))
  cart.getState().setTaxRules(taxRulesOf(taxes, links))
  takeUpPayments(userId, locationId, till)
}

function ringUp({ customerId, lines, discount }: Sale) {
  for (const { dish, quantity, discount: off } of lines) {
    const { id, variationId, price } = menu.find(({ name }) => name === dish)!
    const stock = { track_stock: true, stock_quantity: 1000 }
    const variation = aVariation({ ...stock, id: variationId, item_id: id, price })
    cart
      .getState()
      .addItem(anItem({ ...stock, id, name: dish, price, variations: [variation] }), null, quantity)
    if (off) cart.getState().applyItemManualDiscount(cart.getState().items.at(-1)!.id, off)
  }
  if (discount > 0) cart.getState().applyDiscount(discount)
  cart.getState().setSelectedCustomer({ id: customerId } as CartCustomer)
}

/** What the payment picker charges: the cart, or what is due of a split. */
function paymentDue(): PaymentContext & { amount: number; cartItems: CartLine[] } {
  const { isActive, ctx, currentAmount } = splitNow()
  const whole = isActive ? ctx! : paymentContextOf(cart.getState())
  return { ...whole, cartItems: whole.cartItems ?? [], amount: isActive ? currentAmount() : whole.amount! }
}

function look(): Seen {
  const { isActive, results, parts } = splitNow()
  return {
    lines: cart.getState().items.map(({ name, quantity }) => ({ dish: name, quantity })),
    due: paymentDue().amount,
    split: isActive ? [results.length, parts.length] : null,
  }
}

/** Leaves the success screen. The cashier has read it by the time of the next order, not before. */
let leaveScreen = () => undefined as void

/** The success screen. */
async function showSuccess(params: PaymentSuccessParams): Promise<string> {
  const handOver = findHandOver(saveHandOver(params))!
  const recording = createRecording(handOver, { ...till, router: { dismissTo: () => undefined } })
  const { progress, leave, endSale, show } = recording
  const done = new Promise((resolve) =>
    progress.subscribe(({ step }) => step !== 'recording' && resolve(step)),
  )
  show()
  await done
  const { step, sale } = progress.getState()
  leaveScreen = () => {
    if (step === 'recorded') endSale()
    leave()
  }
  return sale?.payment?.isSecond ? 'paid twice' : step
}

function take(by: ByHand): Promise<string> {
  const { cartItems, ...payment } = paymentDue()
  const { isActive, hasNextPart } = splitNow()
  // All is paid, and only the record is missing.
  const isLast = isActive && !hasNextPart()
  const how = isLast ? splitNow().results.at(-1)! : { paymentType: by, paymentMethod: by }
  const pending = isActive ? 'split' : '1'
  return showSuccess(
    sanitizeParams({
      ...payment,
      ...how,
      pending,
      amount: payment.amount,
      cartItems: JSON.stringify(cartItems),
      note: undefined,
      clientTxnId: undefined,
      reference: '',
      paymentId: '',
    }),
  )
}

async function tender() {
  const [reference, clientTxnId] = [generateUniqueReference(), generateClientTxnId()]
  const byHand = { clientTxnId, paymentType: 'Cash Payment', paymentMethod: 'Cash' }
  const record = (details: SaleDetails) => storeCashPaymentInfo({ ...details, reference, clientTxnId })
  await recordAtOnce(paymentDue(), cart, record, byHand)
}

let shownSheet: object | null = null
const waiting: (() => void)[] = []
const pause = () => new Promise<void>((resolve) => waiting.push(resolve))
appEvents.on('PAID_IN_BACKGROUND', () => (shownSheet = null))

function askPhone({ gateway, phone, asksAgain }: Extract<Order, { do: 'ask phone' }>) {
  const { cartItems, ...payment } = paymentDue()
  const method = gateway === 'kenya' ? 'M-Pesa Kenya' : 'M-Pesa'
  const sale = {
    ...payment,
    cartItems,
    phone,
    customerName: '',
    paymentType: method,
    paymentMethod: method,
  }
  const sheet: WaitingSheet = {
    asksAgain,
    isShown: () => shownSheet === sheet,
    handOver(_payment, params) {
      shownSheet = null
      void showSuccess(params)
    },
  }
  shownSheet = sheet
  const paying =
    gateway === 'kenya'
      ? payByKenyanPhone(sale, 'mpesa', till, sheet, pause)
      : payBySnippePhone(sale, till, sheet, pause)
  paying.catch((error) => queueAlert('Payment Error', messageOf(error)))
}

async function wait(minutes = 0) {
  for (const request of listPhoneRequests())
    updatePhoneRequest(request, { sentAt: request.sentAt - minutes * 60_000 })
  async function hasEnded() {
    for (const goOn of waiting.splice(0)) goOn()
    return waitingSheets.size === 0
  }
  // No sheet waits for minutes, but one may be about to ask a busy gateway again, a real second later.
  if (minutes > 0) await until(hasEnded)
  else await hasEnded()
  await checkPhoneRequests(till)
}

/** Of all sales, by their references. */
async function readReceipts(): Promise<Record<string, string>> {
  const everybodys = { teamMemberId: null, locationId: null, searchQuery: '' }
  const { payments } = await fetchTransactions(everybodys, 0, 100)
  const receipts = payments.map(async (sale) => {
    const receipt = toPrinted(await describeSale(sale, null, null))
    return [sale.reference, receiptText(receipt)(LINE_WIDTH)] as const
  })
  return Object.fromEntries(await Promise.all(receipts))
}

const refreshCatalog = (owner: string, locationId: string) =>
  refreshCatalogSnapshot(owner, locationId, { commit: commitCatalogSnapshot, publish: () => undefined })

/** "Charge". Only one guest orders a dish. So after a restart, the same goods are always the same customer's. */
const charge = () =>
  askWhoseGoods(
    cart,
    (_title, _message, buttons) => buttons!.at(-1)!.onPress!(),
    () => undefined,
  )

async function carryOut(order: Order): Promise<unknown> {
  leaveScreen()
  leaveScreen = () => undefined
  const further = furtherOrders[order.do]
  if (further) return further(order as never)
  if (['split', 'take', 'tender', 'ask phone'].includes(order.do)) charge()
  switch (order.do) {
    case 'open':
      return open(order)
    case 'connect':
      return connect(order.isOnline)
    case 'sync':
      return syncService.syncDataForUser(userId, refreshCatalog).catch(() => false)
    case 'look':
      return
    case 'clear':
      shownSheet = null
      return cart.getState().clearCart()
    case 'come back': {
      const isOwn = ({ ctx }: SplitPayment) => ctx?.customerId === order.customerId
      return splitNow().takeUp(listSplits().find(isOwn)?.checkoutSessionId ?? null)
    }
    case 'ring up':
      return ringUp(order.sale)
    case 'split': {
      const payment = paymentContextOf(cart.getState())
      if ('parts' in order) return splitNow().startEqual(payment.amount!, order.parts, payment)
      return splitNow().startByAmount(payment.amount!, order.first, payment)
    }
    case 'drop split':
      return splitNow().giveUp()
    case 'take':
      return (await Promise.all([take(order.by), order.isLate && wait()]))[0]
    case 'tender':
      await Promise.all([tender(), order.isLate && wait()])
      return
    case 'ask phone':
      return askPhone(order)
    case 'close the sheet':
      shownSheet = null
      return
    case 'wait':
      return wait(order.minutes)
    case 'read receipts':
      return readReceipts()
    case 'read stock':
      return executeSelectQuery('SELECT id, stock_quantity AS stock FROM pos_variations')
  }
}

/** The cashier reads each, and tries nothing again. */
function takeAlerts(): string[] {
  const { alerts } = alertQueue.getState()
  for (const { id, buttons } of alerts) answerAlert(id, buttons.at(-1)!)
  return alerts.map(({ title, message }) => `${title}: ${message}`)
}

// An answer to an alert may empty the cart.
answerOrders(carryOut, () => ({ told: takeAlerts(), ...look() }))
