import '@test/owner-session'

import { createCart, type POSCart } from '@/services/domain/cart/cart-store'
import { grossAmountOf } from '@/services/domain/cart/cart-line'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { toCartLine } from '@/services/domain/cart/ticket-lines'
import { LINE_WIDTH } from '@/services/domain/printing/layouts/formats'
import { receiptText } from '@/services/domain/printing/print-routing'
import { createReceiptDataFromPayment, toTaxedLine } from '@/services/domain/receipt-service/receipt-data'
import { toPrinted } from '@/services/domain/receipt-service/sold-receipt'
import { toLineRows, toTicketLine } from '@/services/domain/ticket-service/records'
import type { CatalogItem } from '@/types/catalog'
import type { Tax } from '@/types/tax'
import { toCents } from '@/utils/money'
import { anItem, aVariation } from '@test/catalog'
import { auditReceipt } from '@test/till/receipt'

import { bookedLinesOf } from './booked-lines'

/** The same numbers for the same seed. */
function createRoll(seed: number) {
  let state = seed
  return (limit: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
}

const itemAt = (price: number): CatalogItem =>
  anItem({ name: `At ${price}`, variations: [aVariation({ price, track_stock: false })] })

const off = (amount: number) => ({ id: 'off', name: 'Off', type: 'percentage' as const, amount })

/** Whatever a cart can have: options that cost extra, goods by weight, discounts on a line and on the whole, taxes. */
function ringUp(roll: (limit: number) => number) {
  const cart = createCart()
  const sale = cart.getState
  const methods = ['additive', 'inclusive', 'additive'] as const
  const taxes = methods.slice(0, roll(4)).map((collection_method, index) => ({
    id: String(index),
    name: 'VAT',
    apply_to_all: true,
    is_active: true,
    rate: 1 + roll(200) / 10,
    collection_method,
  })) as unknown as Tax[]
  sale().setTaxRules(taxRulesOf(taxes, []))
  for (let line = 0; line <= roll(6); line++) {
    const cheese = {
      option_id: 'c',
      group_id: 'g',
      group_name: 'Extras',
      type: 'addon',
      name: 'Cheese',
    } as const
    const options = roll(3) ? [] : [{ ...cheese, price: roll(300) / 100, quantity: 1 + roll(2) }]
    sale().addItem(itemAt(roll(5000) / 100), null, 1 + roll(4), options)
  }
  for (const { id } of sale().items) {
    if (roll(4) === 0) sale().updateItemQuantity(id, (1 + roll(3000)) / 1000)
    if (roll(3) === 0) sale().applyItemDiscount(id, off(1 + roll(330) / 10))
    else if (roll(6) === 0) sale().applyItemManualDiscount(id, roll(300) / 100)
  }
  if (roll(2)) sale().applyPresetDiscount(off(roll(9) ? roll(500) / 10 : 100))
  return sale
}

/** What is wrong with its receipt, for a customer who adds it up, and for the books. */
async function auditSale({ items, total: amount, discountAmount }: POSCart) {
  const lines = bookedLinesOf(items, { amount, discountAmount })
  const payment = { id: 1, reference: null, created_at: null, amount, discount_amount: discountAmount }
  const receipt = toPrinted(await createReceiptDataFromPayment({ ...payment, items: lines }, {}))
  const taxes = lines.flatMap((line) => toTaxedLine(line).taxDetails)
  const taxOf = (kind: string) =>
    toCents(taxes.reduce((sum, tax) => (tax.method === kind ? sum + tax.amount : sum), 0))
  const booked = { addedTax: taxOf('additive'), includedTax: taxOf('inclusive') }
  const text = receiptText(receipt)(LINE_WIDTH)
  return {
    grossAmounts: lines.map((line) => toCents(line.total_price + line.discount_amount)),
    wrong: auditReceipt({ amount: toCents(amount), lines: [booked], receipt: text }),
  }
}

test('what the button shows is what is booked and printed, to the cent, also by way of a ticket', async () => {
  for (let seed = 1; seed <= 150; seed++) {
    const sale = ringUp(createRoll(seed))
    const { items, total, discountAmount } = sale()
    const right = { seed, grossAmounts: items.map(grossAmountOf).map(toCents), wrong: [] }
    expect({ seed, ...(await auditSale(sale())) }).toEqual(right)

    const lines = toLineRows('ticket', items, null).map((row) => toCartLine(toTicketLine(row)))
    await sale().prepareTicketForPayment({ id: 'ticket', discountAmount, items: lines })
    expect({ seed, total: sale().total }).toEqual({ seed, total })
    expect({ seed, ...(await auditSale(sale())) }).toEqual(right)
  }
})
