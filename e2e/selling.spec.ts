/*
 * Sells through the register's own screens and compares what the backend then holds with what was
 * tapped. Each test stocks a shop through openStockedShop, adds further rows before the register
 * opens where it needs them, and then works the till with the shared helpers. Payments and stock
 * are read back apart from the browser page, so they can be checked even while the page is
 * offline. Where a sale may still be on its way the reading is polled; after an awaited sync it is
 * done once.
 */
import { expect, test, type Page } from '@playwright/test'

import { itemButton } from './shop'
import { openStockedShop } from './stocked-shop'
import { expectNoSale, openCart, payCash, scan, sell, tap, tapButton, tapItem } from './till'

const soda = { name: 'Soda', price: 1000, stock: 10, barcode: '2000000010113' }
const burger = { name: 'Burger', price: 10_000, stock: 5 }

/** Happens when all that waited on the register has been sent. */
const syncOf = (page: Page) =>
  page.waitForEvent('console', (line) => line.text().startsWith('Inventory ledger sync result:'))

test('a sale with an option, a discount and taxes arrives whole, and the next begins empty', async ({
  page,
}) => {
  const { add, read, location_id, itemId, openRegister, stockOf } = await openStockedShop(page, [
    soda,
    burger,
  ])
  // The group, its option and its link to the burger are three rows, and the last two need the
  // group's id. They are written before the register opens, so that its first load can include
  // them.
  const group_id = await add('pos_modifier_groups', { name: 'Extras', location_id })
  await add('pos_modifier_options', { group_id, name: 'Cheese', price: 1500 })
  await add('pos_item_modifier_groups', { group_id, item_id: itemId('Burger') })
  await add('pos_taxes', { name: 'VAT', rate: 25, collection_method: 'inclusive', location_id })
  await add('pos_taxes', { name: 'Levy', rate: 10, collection_method: 'additive', location_id })
  await openRegister()

  await tapItem(page, 'Burger')
  const sheet = page.getByRole('dialog', { name: 'Burger' })
  await tap(sheet.getByRole('checkbox', { name: /^Cheese/ }))
  // Fits "Add" alone or "Add TZS" with a sum after it, but not "Add discount", which is tapped in
  // the same sheet later on.
  await tapButton(sheet, /^Add( TZS|$)/)
  await tapItem(page, 'Soda')
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, /^Burger x1/)
  // The locator is looked up at each use, so it finds the burger's sheet again although the first
  // one was closed in between.
  await tapButton(sheet, 'Add discount')
  await tap(page.getByRole('tab', { name: 'MANUAL' }))
  await page.getByRole('textbox', { name: 'Discount amount' }).fill('1500')
  await tapButton(page, 'APPLY')
  await tapButton(page, /^Save /)
  // 10,000 + 1,500 − 1,500 for the burger, 2,000 for the sodas, and a tenth on top.
  await expect(page.getByRole('button', { name: 'Charge TZS 13,200.00' })).toBeVisible()
  await payCash(page)
  await tapButton(page, 'New Sale')
  await expect(itemButton(page, 'Soda')).toBeVisible()
  await expectNoSale(page)

  // The polling is done on the receipt; the payment and its lines are then read a single time and
  // must be there by now.
  await expect.poll(() => read('receipts', 'id')).toHaveLength(1)
  expect(await read('payments', 'amount,payment_method,payment_status')).toEqual([
    { amount: 13_200, payment_method: 'cash', payment_status: 'completed' },
  ])
  // The two taxes are added together. VAT is already inside the price: 2,000 × 25 / 125 = 400. The
  // levy goes on top: 2,000 × 10 / 100 = 200. That makes 600.
  expect(await read('payment_items', '*', { item_id: itemId('Soda') })).toMatchObject([
    { quantity: 2, total_price: 2000, discount_amount: 0, tax_amount: 600, modifiers: [] },
  ])
  // The total is the bare price, with the option and the discount kept beside it. Tax is taken on
  // 10,000 + 1,500 − 1,500 = 10,000, which gives 2,000 of VAT and 1,000 of levy.
  expect(await read('payment_items', '*', { item_id: itemId('Burger') })).toMatchObject([
    {
      quantity: 1,
      total_price: 10_000,
      discount_amount: 1500,
      tax_amount: 3000,
      modifiers: [{ name: 'Cheese', price: 1500 }],
    },
  ])
  await expect.poll(() => stockOf('Burger')).toEqual({ left: 4, sold: [1] })
  await expect.poll(() => stockOf('Soda')).toEqual({ left: 8, sold: [2] })
})

test('sales without a network reach the backend once, however often it is synced', async ({
  page,
  context,
}) => {
  const { read, openRegister, stockOf } = await openStockedShop(page, [soda])
  await openRegister()
  // The network may be cut only once the goods are on screen; otherwise there would be nothing to
  // sell offline.
  await expect(itemButton(page, 'Soda')).toBeVisible()
  await context.setOffline(true)
  await sell(page, 'Soda')
  await sell(page, 'Soda')
  // Shows that the sales wait on the register. Without this, a sale that slipped out early would
  // look the same in the end.
  expect(await read('payments', 'id')).toEqual([])

  // The wait is set up before the network returns, as the sync could otherwise finish unseen.
  const firstSync = syncOf(page)
  await context.setOffline(false)
  await firstSync
  const sent: string[] = []
  // Recording begins after the first sync, whose requests are expected. From here on any upload of
  // a payment or stock movement would be a second sending of the same sale.
  page.on('request', (request) => {
    if (/sync_offline_payment|record_inventory_movement/.test(request.url())) sent.push(request.url())
  })
  const secondSync = syncOf(page)
  await page.reload()
  await secondSync
  expect(sent).toEqual([])
  expect(await read('payments', 'amount')).toEqual([{ amount: 1000 }, { amount: 1000 }])
  // Two sales of one piece leave 8 of 10 and two separate movements. A repeated movement would
  // show as a further entry in the list.
  expect(await stockOf('Soda')).toEqual({ left: 8, sold: [1, 1] })
})

test('a sale outlives the page that made it', async ({ page, context }) => {
  const { read, openRegister, stockOf } = await openStockedShop(page, [soda])
  await openRegister()
  await expect(itemButton(page, 'Soda')).toBeVisible()
  await context.setOffline(true)
  await tapItem(page, 'Soda')
  await openCart(page)
  await payCash(page)
  // Closed while still offline, so the sale can survive only in the storage of the browser
  // context, which the next page shares.
  await page.close()

  await context.setOffline(false)
  const next = await context.newPage()
  const sync = syncOf(next)
  await next.goto('/')
  await sync
  expect(await read('payments', 'amount')).toEqual([{ amount: 1000 }])
  expect(await stockOf('Soda')).toEqual({ left: 9, sold: [1] })
})

test('no more is sold than there is, unless the shop allows it', async ({ page }) => {
  const { read, openRegister, stockOf } = await openStockedShop(page, [{ ...soda, stock: 2 }])
  await openRegister()
  // Two taps use up the stock of 2, and the third brings the message.
  for (let piece = 0; piece < 3; piece++) await tapItem(page, 'Soda')
  await expect(page.getByText('Only 2 units are available for Soda.')).toBeVisible()

  await page.evaluate(() => {
    const settings = { state: { allowOutOfStockSales: true, allowOwnerCheckout: true }, version: 0 }
    // Written straight into the register's storage, and the reload makes it start from this value.
    // The doubled backslash in the source is a single one in the key.
    localStorage.setItem('zolva-fast-state\\pos-checkout-settings', JSON.stringify(settings))
  })
  await page.reload()
  // The two that were there are in the cart still.
  await tapItem(page, 'Soda')
  await openCart(page)
  await payCash(page)
  // Three sold from a stock of 2 leaves 0 and not −1, while the movement still records the full 3.
  await expect.poll(() => stockOf('Soda')).toEqual({ left: 0, sold: [3] })
  // The stock goes ahead of its sale.
  await expect.poll(() => read('payment_items', 'quantity')).toEqual([{ quantity: 3 }])
})

test('an item is found by its name and by its barcode, with and without a network', async ({
  page,
  context,
}) => {
  const { openRegister } = await openStockedShop(page, [soda, burger])
  await openRegister()
  const search = page.getByRole('textbox', { name: 'Search items' })
  // Part of the name in lower case is enough, and the burger's disappearance shows that the list
  // has really been narrowed.
  await search.fill('sod')
  await expect(itemButton(page, 'Burger')).toBeHidden()
  await tapItem(page, 'Soda')
  await tapButton(page, 'Clear search text')
  await expect(itemButton(page, 'Burger')).toBeVisible()

  await scan(page, soda.barcode)
  await expect(page.getByText('Soda added to cart')).toBeVisible()
  await expect(search).toHaveValue('')
  await context.setOffline(true)
  await scan(page, soda.barcode)
  // A code that no item here has. It must bring the message and leave the cart as it was.
  await scan(page, '2000000010120')
  await expect(page.getByText('No item found matching this barcode')).toBeVisible()
  await openCart(page)
  // One from the tap, one scanned online and one scanned offline make three.
  await expect(page.getByRole('button', { name: /^Soda x3/ })).toBeVisible()
})

test('two sizes of one thing can be told apart before they are sold', async ({ page }) => {
  const sizes = ['Serengeti Premium Lager 330 ml', 'Serengeti Premium Lager 500 ml']
  const { openRegister } = await openStockedShop(
    page,
    sizes.map((name) => ({ name, price: 12_000, stock: 10 })),
  )
  await openRegister()
  for (const name of sizes) {
    // Text that is cut off needs more room than its box has, so its scroll size exceeds its client
    // size. The names differ only near their end, the very part that a cut would hide. The
    // function runs in the page and can use nothing from outside itself.
    const isWhole = (text: Element) =>
      text.scrollWidth <= text.clientWidth && text.scrollHeight <= text.clientHeight
    expect(await itemButton(page, name).getByText(name).evaluate(isWhole)).toBe(true)
  }
})

test('lines are edited and removed, the cart is cleared, the sale gets its customer', async ({ page }) => {
  const { add, read, location_id, openRegister } = await openStockedShop(page, [soda, burger])
  const customer_id = await add('customers', { first_name: 'Neema', last_name: 'Joseph', location_id })
  await openRegister()
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, 'Actions')
  await tapButton(page, 'Clear the cart')
  await expectNoSale(page)

  await tapItem(page, 'Soda')
  await tapItem(page, 'Burger')
  await openCart(page)
  await tapButton(page, /^Burger x1/)
  await tapButton(page, 'Remove Burger')
  await expect(page.getByRole('button', { name: /^Burger x/ })).toHaveCount(0)
  await tapButton(page, /^Soda x1/)
  // Quantity and price are changed in one go: 2 × 900 = 1,800, the amount expected below. At the
  // list price of 1,000 it would be 2,000.
  await tapButton(page, 'Increase quantity')
  await page.getByRole('textbox', { name: 'Unit price' }).fill('900')
  await tapButton(page, /^Save /)
  await tapButton(page, 'Actions')
  await tapButton(page, 'Add customer')
  await tapButton(page, /Neema Joseph/)
  await payCash(page)
  await expect
    .poll(() => read('payments', 'amount,customer_id,payment_items(quantity,price_per_unit)'))
    .toEqual([{ amount: 1800, customer_id, payment_items: [{ quantity: 2, price_per_unit: 900 }] }])
})

test('who may not charge cannot', async ({ page }) => {
  const { add, openRegister } = await openStockedShop(page, [soda])
  // The role may read at the point of sale and is given nothing more. So the trainee can fill a
  // cart, and the refusal comes only at the charge.
  const permissions = { pos: { read: true } }
  const job_role_id = await add('job_roles', { name: 'Trainee', level: 5, permissions })
  await add('team_members', { preferred_name: 'Juma', job_role_id, pin_code: '3333' })
  await openRegister()
  // Enters the PIN 3333 given to the new member above, one key at a time.
  for (let digit = 0; digit < 4; digit++) await tapButton(page, '3')
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, /^Charge /)
  await expect(page.getByText('Your assigned role does not allow charging the cart.')).toBeVisible()
  await expect(page.getByText('Select Payment Type Below')).toBeHidden()
})

test('ten sales in a row, each its own, two taps from the cart to the paid sale', async ({ page }) => {
  // Both listeners are in place before the register opens, so errors during its start count as
  // well as those during the sales.
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  page.on('console', (line) => line.type() === 'error' && errors.push(line.text()))
  const { read, openRegister, stockOf } = await openStockedShop(page, [soda])
  await openRegister()
  for (let sale = 0; sale < 10; sale++) await sell(page, 'Soda')
  // Ten separate movements of one piece use up the stock of 10 exactly. Sales merged into one, or
  // one sent twice, would change the list even if the payments looked right.
  await expect.poll(() => stockOf('Soda')).toEqual({ left: 0, sold: Array(10).fill(1) })
  expect(await read('payments', 'amount')).toEqual(Array(10).fill({ amount: 1000 }))
  expect(errors).toEqual([])
})

test('a split in three goes on after a crash at the part that is due, and is one payment in the end', async ({
  page,
  context,
}) => {
  const shop = await openStockedShop(page, [soda])
  const { read, location_id, stockOf } = shop
  await shop.openRegister()
  await expect(itemButton(page, 'Soda')).toBeVisible()

  // What a register leaves behind that was killed after the first part.
  const [place] = (await read('pos_locations', 'user_id')) as unknown as { user_id: string }[]
  const userId = place!.user_id
  const cash = { paymentType: 'Cash Payment', paymentMethod: 'Cash Payment' }
  const line = {
    id: 'line',
    name: 'Soda',
    price: 1000,
    quantity: 3,
    totalPrice: 3000,
    track_stock: true,
    item_id: shop.itemId('Soda'),
    variation_id: shop.variationId('Soda'),
  }
  // Describes a sale of 3,000 in three parts of 1,000. The index counts from zero, so 1 points at
  // the second part, and the results hold the one part already paid. These must agree: the index
  // equals the number of results, and the parts add up to the total.
  const checkpoint = {
    version: 1,
    updatedAt: Date.now(),
    checkoutSessionId: `${Date.now()}-e2e`,
    userId,
    locationId: location_id,
    totalAmount: 3000,
    parts: [1000, 1000, 1000],
    currentIndex: 1,
    results: [{ amount: 1000, ...cash }],
    ctx: { amount: 3000, cartItems: [line], source: 'library' },
  }
  // User and location are both part of the key, so the ids must be those of the shop just opened.
  const key = `zolva-fast-state\\user:${userId}:${location_id}:checkout-recovery`
  // The key and the text are handed over as arguments, because a function run in the page cannot
  // see the variables of the test.
  await page.evaluate(
    ([name, value]) => localStorage.setItem(name!, value!),
    [key, JSON.stringify(checkpoint)],
  )
  await page.close()

  const register = await context.newPage()
  await register.goto('/')
  // Pays the second part, goes on, and pays the third. The first is not asked for again.
  await tapButton(register, 'Cash')
  await tapButton(register, 'Continue')
  await tapButton(register, 'Cash')
  await expect(register.getByRole('button', { name: 'New Sale' })).toBeVisible()
  await expect
    .poll(() => read('payments', 'amount,payment_method'))
    .toEqual([{ amount: 3000, payment_method: 'split' }])
  expect(await read('payment_parts', 'amount')).toEqual([
    { amount: 1000 },
    { amount: 1000 },
    { amount: 1000 },
  ])
  // The goods leave the stock once for the whole sale: 10 − 3 = 7 with a single movement of 3, not
  // one for each part.
  await expect.poll(() => stockOf('Soda')).toEqual({ left: 7, sold: [3] })
})
