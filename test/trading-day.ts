import type { Shop } from './shop'

import { createCart, type POSCart } from '@/services/domain/cart/cart-store'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { generateUniqueReference } from '@/services/domain/payments/payment-record'
import * as recorders from '@/services/domain/payments/record-sale'
import { flushInventoryMovementsBestEffort } from '@/services/domain/payments/stock'
import { businessDaysOf, filterFromPreset } from '@/services/domain/reports/filter'
import { createLiveReport } from '@/services/domain/reports/live-report'
import type { ReportAudience, ReportFigures } from '@/types/report'
import type { Tax } from '@/types/tax'

import { anItem, aVariation } from './catalog'

/** What `ringUpTradingDay` comes to, worked out by hand. */
export const tradingDay = {
  moneyReceived: 44_524,
  /** The part of the taxes that came on top of the prices. */
  addedTax: 2300,
  summary: {
    grossSales: 57_360,
    netSales: 42_224,
    discounts: 15_136,
    complimentary: 9500,
    taxes: 2624,
    cogs: 28_000,
    salesCount: 4,
    averageSale: 10_556,
  },
  netSalesByProvider: { Cash: 29_000, 'M-Pesa': 7900, card: 7624, Complimentary: 0 },
}

async function stockShop({ add, locationId: location_id, loadCatalog }: Shop) {
  async function addItem(
    name: string,
    category: string,
    department: string,
    price: number,
    cost_price: number,
  ) {
    const department_id = await add('pos_departments', { name: department, location_id })
    const category_id = await add('pos_categories', { name: category, location_id })
    const common = { price, location_id, track_stock: false }
    const id = await add('pos_items', { ...common, name, category_id, department_id })
    const variation = { ...common, name: 'Regular', item_id: id, cost_price, is_default: true }
    const variations = [aVariation({ ...variation, id: await add('pos_variations', variation) })]
    return anItem({ ...common, id, name, variations })
  }
  const burger = await addItem('Burger', 'Food', 'Kitchen', 10_000, 4000)
  const fish = await addItem('Fish', 'Seafood', 'Grill', 20_000, 12_000)
  const soda = await addItem('Soda', 'Drinks', 'Bar', 1180, 500)
  await loadCatalog()
  const taxes = [
    { id: 'vat', name: 'VAT', rate: 18, collection_method: 'inclusive' },
    { id: 'levy', name: 'Levy', rate: 10, collection_method: 'additive' },
  ] as Tax[]
  const taxRules = taxRulesOf(taxes, [
    { tax_id: 'vat', item_id: soda.id },
    { tax_id: 'levy', item_id: fish.id },
  ])
  return { burger, fish, soda, taxRules }
}

/** Six sales of today through the register's own cart and recorders, in a shop from `signInToShop`. */
export async function ringUpTradingDay(shop: Shop): Promise<void> {
  const { burger, fish, soda, taxRules } = await stockShop(shop)
  const customerId = await shop.add('customers', { first_name: 'Grace', last_name: 'Mollel' })

  function ringUp(fill: (cart: POSCart, lastLine: () => string) => void) {
    const cart = createCart()
    cart.getState().setTaxRules(taxRules)
    fill(cart.getState(), () => cart.getState().items.at(-1)!.id)
    const { total: amount, items: cartItems, discountAmount } = cart.getState()
    return { amount, cartItems, discountAmount, reference: generateUniqueReference() }
  }
  const aBurgerLess = (discount: number) =>
    ringUp((cart) => {
      cart.addItem(burger)
      cart.applyDiscount(discount)
    })

  // 10,000 less 1,000
  await recorders.storeCashPaymentInfo({ ...aBurgerLess(1000), customerId })
  // 2,360 less 236, with 324 of VAT in it; 5,000 and a levy of 500
  await recorders.storeCardPaymentInfo(
    ringUp((cart, lastLine) => {
      cart.addItem(soda, null, 2)
      cart.applyItemManualDiscount(lastLine(), 236)
      cart.addItem(fish)
      cart.updateItemQuantity(lastLine(), 0.25)
    }),
  )
  // 20,000 and 9,000, a tenth off both, and a levy of 1,800
  await recorders.recordSplitPayment({
    ...ringUp((cart, lastLine) => {
      cart.addItem(fish)
      cart.addItem(burger)
      cart.applyItemManualDiscount(lastLine(), 1000)
      cart.applyDiscount(2900)
    }),
    parts: [
      { amount: 20_000, paymentType: 'Cash Payment', paymentMethod: 'Cash' },
      { amount: 7900, paymentType: 'Mobile Money', paymentMethod: 'M-Pesa', selectedNetwork: 'M-Pesa' },
    ],
  })
  // No money comes in for these three
  await recorders.recordMorePaymentOption({ ...aBurgerLess(500), paymentType: 'Complimentary' })
  const phone = { phoneNumber: '255754000000', provider: { name: 'Mpesa', id: 1 } }
  await recorders.storeMobilePaymentInfo({ ...aBurgerLess(0), ...phone })
  await recorders.storeCreditSalePayment({ ...aBurgerLess(0), customerId, amountPaid: 0 })
  await flushInventoryMovementsBestEffort()
}

export const ownerAudience = ({ userId, location }: Shop): ReportAudience => ({
  userId,
  locationId: location.id,
  onlyMemberId: null,
  ...businessDaysOf(location),
})

/** The owner's report as the screen gets it. */
export async function loadReport(shop: Shop, filter = filterFromPreset('today')): Promise<ReportFigures> {
  const report = createLiveReport(ownerAudience(shop), filter)
  await report.refresh()
  const { figures, error } = report.store.getState()
  if (error) throw new Error(error)
  return figures
}
