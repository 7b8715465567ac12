import { renderHook } from '@testing-library/react-native'

import { assignPrinter } from '@test/assign-printer'
import { anItem, aVariation } from '@test/catalog'
import { longestWaitOf } from '@test/longest-wait'
import { answerAlert } from '@test/notices'
import { startPrinter, type TestPrinter } from '@test/printer'
import { type Shop, signInToShop, workAs } from '@test/shop'
import { until } from '@test/until'

import { describePayment } from '@/services/app/checkout/describe-payment'
import { findHandOver, saveHandOver, type StoredHandOver } from '@/services/app/checkout/stored-hand-over'
import type { PaymentSuccessParams } from '@/services/app/checkout/payment-success-params'
import { createRecording, type Recording } from '@/services/app/checkout/recording'
import { createCart, type CartStore } from '@/services/domain/cart/cart-store'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { paymentContextOf } from '@/services/domain/cart/payment-context'
import { getDiscountNames } from '@/services/domain/discount-service'
import { fetchTransactions } from '@/services/domain/transactions/backend-sales'
import { generateReceiptForPayment, printStoredReceipt } from '@/services/domain/transactions/reprints'
import { queueAlert } from '@/services/platform/device/alert-queue'
import { printedPages } from '@/services/platform/device/print.node'
import { randomUUID } from '@/services/platform/device/random'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartCustomer } from '@/types/cart'
import type { Tax } from '@/types/tax'

import { usePrintReceipt } from './usePrintReceipt'

let shop: Shop
let printer: TestPrinter
let cart: CartStore

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  shop = await signInToShop()
  printer = await startPrinter()
  await assignPrinter(printer.record, 'receipts')
  await workAs('cashier', 'Asha')
  cart = createCart()
})
afterEach(() => printer.switchOff())

async function ringUp(name: string, price: number, quantity: number) {
  const id = await shop.add('pos_items', { name, price })
  const large = { item_id: id, name: 'Large', price }
  const variation = aVariation({ ...large, track_stock: false, id: await shop.add('pos_variations', large) })
  cart.getState().addItem(anItem({ id, name, price, variations: [variation] }), null, quantity)
  return cart.getState().items.at(-1)!.id
}

const addTax = (name: string, rate: number, collection_method: Tax['collection_method']) =>
  ({ id: name, name, rate, collection_method, apply_to_all: true, is_active: true }) as Tax

/** Two burgers with all that a line can have, a tea on the house, and a discount on the whole. */
async function ringUpDinner() {
  const addDiscount = async (name: string, amount: number) => {
    const discount = { name, amount, type: 'amount' as const }
    return { ...discount, id: await shop.add('pos_discounts', discount) }
  }
  const neema = { first_name: 'Neema', last_name: 'Mushi' }
  const customer = { ...neema, id: await shop.add('customers', neema) }
  const burger = await ringUp('Burger', 1000, 2)
  const tea = await ringUp('Tea', 500, 1)
  const { getState } = cart
  getState().setTaxRules(taxRulesOf([addTax('VAT', 10, 'additive'), addTax('Levy', 5, 'inclusive')], []))
  const cheese = {
    option_id: 'c',
    group_id: 'g',
    group_name: 'Extras',
    type: 'addon',
    name: 'Cheese',
  } as const
  getState().updateItemModifiers(burger, [{ ...cheese, price: 100, quantity: 2 }])
  getState().updateItemNote(burger, 'No onions')
  getState().applyItemDiscount(burger, await addDiscount('Staff meal', 240))
  getState().applyItemManualDiscount(tea, 500)
  getState().applyPresetDiscount(await addDiscount('Happy hour', 160))
  getState().setSelectedCustomer(customer as CartCustomer)
}

/** As the payment sheets hand it to the success screen, which is open from then on. */
function pay(how: PaymentSuccessParams, taken: Partial<StoredHandOver> = {}) {
  const { amount, cartItems, customerId, discount, discountId } = paymentContextOf(cart.getState())
  const params = { amount: `${amount}`, discount: `${discount}`, customerId, discountId, ...how }
  const handOver = findHandOver(saveHandOver({ ...params, cartItems: JSON.stringify(cartItems) }))!
  const surroundings = { cart, router: { dismissTo: jest.fn() }, alert: queueAlert }
  const recording = createRecording({ ...handOver, ...taken }, surroundings)
  recording.show()
  return recording
}

async function payInTwo() {
  await ringUpDinner()
  const split = useSplitPaymentStore.getState()
  split.startByAmount(cart.getState().total, 1200, paymentContextOf(cart.getState()))
  pay({ amount: '1200', paymentType: 'Cash Payment', paymentMethod: 'Cash', pending: 'split' })
  await until(async () => split.paidAmount() === 1200)
  return pay({ amount: '1000', paymentType: 'M-Pesa', paymentMethod: 'M-Pesa', pending: 'split' })
}

/** The register closed before it was recorded. */
async function payWithANote() {
  await ringUp('Soda', 1200, 1)
  const taken = { run: 'earlier', takenAt: new Date(2026, 2, 5, 14, 7).toISOString() }
  return pay({ paymentType: 'Cash Payment', paymentMethod: 'Cash', change: '800', pending: '1' }, taken)
}

/** What a customer reads, without what one printer or page writes in another way than the next. */
const textOf = (paper: string) =>
  paper
    .slice(Math.max(0, paper.indexOf('<body')))
    .replace(/\x1b(@|[adE].|)|\x1dV./gs, ' ')
    .replace(/<[^>]*>/g, ' ')
    .replace(/(TZS|Sh)\s?(?=\d)|,(?=\d{3})|\.00\b/g, '')
    .replace(/\s+/g, ' ')

/** On the printer, and as the page that stands in for it. */
async function printBoth(recording: Recording): Promise<[paper: string, page: string]> {
  const { result } = renderHook(() => usePrintReceipt(recording))
  await result.current.handlePrintReceipt()
  printer.refuse()
  await result.current.handlePrintReceipt()
  await answerAlert('Print PDF')
  const page = await until(async () => printedPages.shift())
  printer.refuse(0)
  return [printer.jobs.at(-1)!, page]
}

/** The receipt and its page after the sale, and both once more from the history. */
async function printAll(recording: Recording) {
  await until(async () => recording.progress.getState().sale?.payment?.isLocal === false)
  const [receipt, page] = await printBoth(recording)

  const scope = { teamMemberId: null, locationId: null, searchQuery: '' }
  const [sold] = (await fetchTransactions(scope, 0)).payments
  await printStoredReceipt(sold!, { paymentMethod: sold!.payment_method, paymentType: sold!.api_source })
  return {
    receipt,
    page,
    reprint: printer.jobs.at(-1)!,
    'page again': await generateReceiptForPayment(sold!),
  }
}

/** The printer's receipt has options in the unit's price, and neither customer nor change. */
const ON_PAGES_ALONE = ['its options', 'the customer', 'the change']

test.each<{ sale: string; make: () => Promise<Recording>; facts: Record<string, RegExp> }>([
  {
    sale: 'with all that a line can have, in two payments',
    make: payInTwo,
    facts: {
      'a line': /Burger \(Large\) .*2160/,
      'its unit price': /2 x 1000|2 × 1000|@ 1200 each/,
      'its options': /\+ 2x Cheese 100/,
      'its note': /No onions/,
      'its discount': /Discount \(Staff meal\):? -240/,
      'what was free': /Tea \(Large\) .*\b0 .*Discount:? -500/,
      'the sum before discounts': /Sub ?total: 2900/i,
      'all discounts': /Discount( total)?: -900/i,
      'the discount on the whole': /Discount \(Happy hour\):? -160/,
      'the tax on top': /VAT( \(Exclusive\)|:) 200/,
      'the tax within': /Levy \(Inclusive\):? 95\.24/,
      'the total': /Total( paid|:) 2200/i,
      'each payment': /Cash:? 1200 M-Pesa:? 1000/,
      'who served': /Asha/,
      'the customer': /Neema Mushi/,
      'its number': /SPLIT-\d+-\w+/,
    },
  },
  {
    sale: 'with change, recorded later',
    make: payWithANote,
    facts: {
      'a line': /Soda \(Large\) .*1200/,
      'the way of paying': /Cash/,
      'the change': /Change Given: 800/,
      'when it was paid': /05\/03\/2026 14:07|March 5, 2026 at 02:07 PM/,
      'its number': /REZ\d{14}/,
    },
  },
])('every paper tells the same of a sale $sale', async ({ make, facts }) => {
  const papers = Object.entries(await printAll(await make()))
  const missing = Object.entries(facts).flatMap(([fact, told]) =>
    papers
      .filter(([paper]) => paper.startsWith('page') || !ON_PAGES_ALONE.includes(fact))
      .filter(([, text]) => !told.test(textOf(text)))
      .map(([paper]) => `${paper}: ${fact}`),
  )
  expect(missing).toEqual([])
})

test('three guests at one table pay in three ways: each paper tells what was eaten, paid and is due', async () => {
  await ringUp('Pilau', 5000, 3)
  await ringUp('Juice', 2500, 2)
  cart.getState().applyDiscount(2000)
  useSplitPaymentStore.getState().startEqual(18_000, 3, paymentContextOf(cart.getState()))
  const ways = [
    { paymentType: 'Cash Payment', paymentMethod: 'Cash' },
    { paymentType: 'Lipa Namba / Till Number', paymentMethod: 'M-Pesa' },
    { paymentType: 'Card Payment', paymentMethod: 'Card' },
  ]
  const payments = [
    /Paid now \(Cash\):? 6000 Still due:? 12000/,
    /Cash:? 6000 Paid now \(M-Pesa\):? 6000 Still due:? 6000/,
    /Cash:? 6000 M-Pesa:? 6000 Card:? 6000/,
  ]
  const numbers = new Set<string>()
  for (const [index, way] of ways.entries()) {
    const recording = pay({ amount: '6000', pending: 'split', ...way })
    await until(async () => recording.progress.getState().step !== 'recording')
    for (const paper of (await printBoth(recording)).map(textOf)) {
      expect(paper).toMatch(/Pilau \(Large\) .*15000.*Juice \(Large\) .*5000/)
      expect(paper).toMatch(/Sub ?total: 20000 Discount( total)?: -2000 .*Total: 18000/i)
      expect(paper).toMatch(payments[index]!)
      expect(paper.includes('due')).toBe(index < 2)
      numbers.add(/SPLIT-\d+-\w+/.exec(paper)![0])
    }
  }
  expect(numbers.size).toBe(1)
})

test('a receipt does not wait for the names that a dead link would have to tell', async () => {
  await ringUp('Soda', 1200, 1)
  const recording = pay({ paymentType: 'Cash Payment', paymentMethod: 'Cash', pending: '1' })
  const { sale } = await until(
    async () => recording.progress.getState().sale && recording.progress.getState(),
  )
  const customerId = await shop.add('customers', { first_name: 'Neema' })
  const handOver = { ...recording.handedOver, customerId }
  expect(await describePayment(handOver, sale)).toMatchObject({ customerName: 'Neema' })
  jest.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => undefined))
  const wait = await longestWaitOf(async () => {
    expect((await describePayment(handOver, sale)).customerName).toBeUndefined()
    expect(await getDiscountNames([randomUUID()])).toEqual(new Map())
  })
  expect(wait).toBeLessThan(5000)
  jest.restoreAllMocks()
})
