import '@test/owner-session'

import { createCart } from '@/services/domain/cart/cart-store'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import type { CatalogItem } from '@/types/catalog'
import type { Tax } from '@/types/tax'
import { toCents } from '@/utils/money'
import { anItem, aVariation } from '@test/catalog'

import { normalizeCartItemsForPayment } from './payment-lines'
import { settledDiscountOf, settleLines } from './settled-lines'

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

const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + toCents(amount), 0)

test('what the button shows is what is booked, line by line, to the cent', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const roll = createRoll(seed)
    const cart = createCart()
    const sale = () => cart.getState()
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
    for (let line = 0; line <= roll(6); line++) sale().addItem(itemAt(roll(5000) / 100), null, 1 + roll(4))
    for (const { id } of sale().items.filter(() => roll(3) === 0))
      sale().applyItemDiscount(id, { id: 'd', name: 'Off', type: 'percentage', amount: 1 + roll(330) / 10 })
    if (roll(2))
      sale().applyPresetDiscount({ id: 'd', name: 'Off', type: 'percentage', amount: roll(500) / 10 })

    const { items, total: amount, discountAmount } = sale()
    expect(amount).toBe(toCents(amount) / 100)
    // As they are stored.
    const rungUp = normalizeCartItemsForPayment(items)
    const discount = settledDiscountOf(rungUp, { amount, discountAmount })
    const lines = normalizeCartItemsForPayment(settleLines(rungUp, { amount, discountAmount }))
    const additive = lines.flatMap(({ taxDetails }) =>
      (taxDetails ?? []).filter(({ method }) => method === 'additive').map((tax) => tax.amount),
    )
    const booked = sum(lines.map((line) => line.total_price)) - toCents(discount) + sum(additive)
    expect({ seed, booked }).toEqual({ seed, booked: toCents(amount) })
    for (const [index, line] of lines.entries()) {
      const { totalPrice, itemDiscount } = items[index]!
      // A price stays what it is on the menu.
      expect(Math.abs(line.total_price - totalPrice)).toBeLessThan(itemDiscount ? 0.03 : 0.001)
    }
  }
})
