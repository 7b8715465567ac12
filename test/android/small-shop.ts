/*
 * Fills a new shop with rows that point at one another, so that lists, detail screens and forms
 * have something to show. The rows go in from parent to child, since the id that each insert gives
 * is what the next one refers to. At the end the ids are handed to `addressesWith`, which builds
 * the `addressOf` that is returned along with the shop.
 */
import { addressesWith } from '@test/route-addresses'
import { foundShop } from '@test/shop'

/** A shop with a row for each list. `addressOf` gives a route's address, with a record where it needs one. */
export async function foundSmallShop() {
  const shop = await foundShop()
  // The row is spread last, so it could name another location.
  const add = (table: string, row: object) => shop.add(table, { location_id: shop.locationId, ...row })
  const { client, userId, locationId: location_id } = shop

  // The owner's team member has to exist before it is read on the next line, and its id is needed
  // for the sale further down. `throwOnError` makes a refusal stop the test here.
  await client.rpc('ensure_owner_team_member', { owner_user_id: userId, requested_pin: '4444' }).throwOnError()
  const [{ id: memberId }] = await shop.read('team_members')
  const customerId = await add('customers', { first_name: 'Grace', phone_number: '+255784310925' })

  const department_id = await add('pos_departments', { name: 'Bar' })
  const categoryId = await add('pos_categories', { name: 'Drinks', department_id })
  await add('pos_categories', { name: 'Juice', parent_id: categoryId })
  const newParentId = await add('pos_categories', { name: 'Snacks' })
  const stocked = { price: 1000, stock_quantity: 10 }
  const itemId = await add('pos_items', { name: 'Soda', category_id: categoryId, ...stocked })
  const variationId = await add('pos_variations', { item_id: itemId, is_default: true, ...stocked })
  const discountId = await add('pos_discounts', { name: 'Lunch offer', type: 'amount', amount: 200 })
  await add('pos_units', { name: 'Crate', abbreviation: 'cr', precision: 0 })
  await add('pos_taxes', { name: 'VAT', rate: 18, apply_to_all: true, collection_method: 'inclusive' })
  const group_id = await add('pos_modifier_groups', { name: 'Extras', type: 'addon' })
  // Added through `shop.add` itself, and so without the `location_id` that the shorter `add` puts
  // in.
  await shop.add('pos_modifier_options', { group_id, name: 'Ice', price: 100 })

  // The same line serves the saved order and the finished sale, and both totals are 1 × 1000 to
  // agree with it.
  const soda = { item_id: itemId, variation_id: variationId, quantity: 1, price_per_unit: 1000, total_price: 1000 }
  const floor_id = await add('pos_floors', { name: 'Garden', is_default: true })
  const table_id = await add('pos_tables', { name: 'Table 1', floor_id })
  const saved_order_id = await add('saved_orders', { ticket_name: 'Table 1', table_id, total_amount: 1000 })
  await add('saved_order_items', { saved_order_id, ...soda })

  const sale = {
    reference: 'SALE-1', api_source: 'TERMINAL', payment_method: 'cash', payment_status: 'completed',
    amount: 1000, customer_id: customerId, team_member_id: memberId, location_id,
  }
  // The inserted row is asked back, because the payment's items need its id.
  const paymentId = (await client.from('payments').insert(sale).select().single().throwOnError()).data.id
  await add('payment_items', { payment_id: paymentId, ...soda })
  const vendor_id = await add('pos_vendors', { name: 'Fresh Produce' })
  // A due date far ahead keeps the expense from falling overdue as time passes.
  await add('pos_expenses', { vendor_id, amount: 400, category: 'inventory', due_date: '2099-01-01' })

  const category = { categoryId, categoryName: 'Drinks', newParentId }
  const sold = { itemId, variationId, discountId }
  const addressOf = addressesWith({ ...category, ...sold, customerId, memberId, paymentId })
  return { ...shop, addressOf }
}
