/*
 * Times how long a new line takes to enter a cart that already holds 200 lines, once without a
 * discount and once with a discount of 500. Each run gets a cart of its own, with its taxes set
 * and its lines added before the clock starts. The same items fill both carts.
 */
import { createCart } from '@/services/domain/cart/cart-store'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import type { Tax } from '@/types/tax'

import { anItem, aVariation, longAgo } from '../test/catalog'
import { measureTouch } from './measure'

const lineCount = 200

const aTax = (name: string, rate: number, collection_method: Tax['collection_method']): Tax => ({
  id: name,
  name,
  rate,
  collection_method,
  apply_to_all: true,
  is_active: true,
  user_id: 'owner',
  location_id: null,
  created_at: longAgo,
  updated_at: longAgo,
})

/**
 * The prices differ from line to line, from 100 for the first item to 299 for the last.
 */
const items = Array.from({ length: lineCount }, (_, index) =>
  anItem({ name: `Item ${index}`, variations: [aVariation({ price: 100 + index })] }),
)

export async function measureCart() {
  for (const discount of [0, 500]) {
    const cart = createCart()
    const { addItem, applyDiscount, setTaxRules, updateItemQuantity } = cart.getState()
    setTaxRules(taxRulesOf([aTax('VAT', 18, 'inclusive'), aTax('Levy', 2, 'additive')], []))
    for (const item of items) addItem(item)
    applyDiscount(discount)
    const size = `${lineCount} lines and 2 taxes${discount ? ', with a discount that all lines share' : ''}`
    await measureTouch({
      name: `Add a line to a cart of ${size}`,
      // The item is made inside the timed part, so making it counts too.
      work: () => addItem(anItem()),
      // The cart stays at its size
      tidy: () => updateItemQuantity(cart.getState().items.at(-1)!.id, 0),
      limitMs: 4,
    })
  }
}
