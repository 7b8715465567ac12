/*
 * Plays a restaurant's open tickets through the screen and checks the outcome both there and in
 * the stored rows. Each test opens a stocked shop, adds its tables before the register opens, and
 * then taps its way through sending, saving and recalling orders. What the screen shows is
 * compared with rows fetched through `read`, mostly by polling, since a write may land after the
 * screen has moved on. The tests follow a ticket from its first order to its payment, then recalls
 * on a held-back connection, then saves that get no answer.
 */
import { expect, test, type Page } from '@playwright/test'

import { openStockedShop } from './stocked-shop'
import { expectNoSale, openCart, openTickets, sell, tap, tapButton, tapItem } from './till'

/**
 * The prices tell the items apart in the totals below: 8000 is one Pilau, 3000 one Juice and 6000
 * two Juices.
 */
const pilau = { name: 'Pilau', price: 8000, stock: 10 }
const juice = { name: 'Juice', price: 3000, stock: 10 }

const tapTab = (page: Page, name: string) => tap(page.getByRole('tab', { name, exact: true }))

/**
 * Stops once the order is sent. The caller still has to pick a table or a name and tap 'Save' or
 * 'Update'.
 */
async function send(page: Page, item: string) {
  await tapItem(page, item)
  await openCart(page)
  await tapButton(page, 'Send')
}

test('a table orders twice; its ticket is split, one part voided and the other paid', async ({ page }) => {
  const { add, read, location_id, openRegister, stockOf } = await openStockedShop(
    page,
    [pilau, juice],
    'Restaurant',
  )
  await add('pos_tables', { name: 'Window', location_id })
  await openRegister()
  // A locator is looked up anew at each use, so this one serves whichever ticket is open at the
  // time.
  const detail = page.getByRole('dialog', { name: 'Ticket Details' })

  await send(page, 'Pilau')
  await tapTab(page, 'Window')
  await tap(page.getByRole('switch', { name: /^Auto-print/ }))
  await tapButton(page, 'Save')

  await openTickets(page)
  await tapButton(page, /^Window, /)
  await tapButton(detail, 'Add Items')
  await send(page, 'Juice')
  await tap(page.getByRole('switch', { name: /^Auto-print/ }))
  await tapButton(page, 'Update')

  await openTickets(page)
  await tapButton(page, /^Window, /)
  // The Pilau of the first round and the Juice of the second are on one ticket, so 'Update' added
  // to the order and did not replace it.
  await expect(detail.getByText('Order Items (2)')).toBeVisible()
  await tapButton(detail, 'Split')
  const split = page.getByRole('dialog', { name: 'Split ticket' })
  await split.getByRole('textbox', { name: 'NEW TICKET NAME' }).fill('Drinks')
  // The last button belongs to the Juice, which was ordered second. One tap moves one Juice to
  // 'Drinks' and leaves the Pilau, hence 'Order Items (1)' afterwards.
  await tap(split.getByRole('button', { name: 'Increase quantity' }).last())
  await tapButton(split, 'Split')
  await expect(detail.getByText('Order Items (1)')).toBeVisible()
  await tapButton(detail, 'Close')

  await tapButton(page, /^Drinks, /)
  await tapButton(detail, 'Void Ticket')
  await tap(page.getByRole('radio', { name: 'Customer cancelled' }))
  await tapButton(page, 'Void ticket')
  await expect(page.getByRole('tab', { name: '1 Open' })).toBeVisible()

  await tapButton(page, /^Window, /)
  await tapButton(detail, 'Complete Ticket')
  await tapButton(page, 'Cash')
  await expect(page.getByText('Payment Successful')).toBeVisible()
  await tapButton(page, 'New Sale')

  await openTickets(page)
  await expect(page.getByText('No open tickets')).toBeVisible()
  await tapTab(page, 'Completed')
  await expect(page.getByRole('button', { name: /^Window, / })).toBeVisible()
  await expect
    .poll(() => read('saved_orders', 'ticket_name,status,void_reason_code'))
    .toEqual([
      { ticket_name: 'Window', status: 'completed', void_reason_code: null },
      { ticket_name: 'Drinks', status: 'voided', void_reason_code: 'customer_cancelled' },
    ])
  // Only the Pilau was paid. A payment that still counted the voided Juice would come to 11000.
  expect(await read('payments', 'amount')).toEqual([{ amount: 8000 }])
  // One of 10 Pilau is sold, which leaves 9. The voided Juice keeps its 10 and has no sale.
  await expect.poll(() => stockOf('Pilau')).toEqual({ left: 9, sold: [1] })
  expect(await stockOf('Juice')).toEqual({ left: 10, sold: [] })

  // A taken table would be offered as "Window · busy".
  await tapTab(page, 'Checkout')
  await send(page, 'Juice')
  await expect(page.getByRole('tab', { name: 'Window', exact: true })).toBeEnabled()
})

test('over a slow line, each table keeps its own order', async ({ page, context }) => {
  const { office, add, read, location_id, openRegister } = await openStockedShop(
    page,
    [pilau, juice],
    'Restaurant',
  )
  for (const name of ['Window', 'Door']) await add('pos_tables', { name, location_id })
  await openRegister()
  const detail = page.getByRole('dialog', { name: 'Ticket Details' })
  await send(page, 'Pilau')
  await tapTab(page, 'Window')
  await tapButton(page, 'Save')

  // The waiter does not wait for the ticket, and serves others.
  await openTickets(page)
  await tapButton(page, /^Window, /)
  // The Promise constructor runs its callback at once, so `release` is the real resolver before
  // any request can wait on it.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // Holds back the reading of tickets until `release()`, so that 'Add Items' stays unanswered
  // while the waiter closes the ticket and starts another order.
  await context.route('**/rest/v1/tickets_with_team_info?*', async (route) => {
    await released
    await route.continue()
  })
  await tapButton(detail, 'Add Items')
  await tapButton(detail, 'Close')
  await tapTab(page, 'Checkout')
  await tapItem(page, 'Juice')
  // The answer now comes when a Juice is already in the cart. The recall has to end as 'failed'
  // and leave that cart alone.
  release()
  // The query is sent again each time it is awaited, so every poll reads the current status.
  const recall = office.from('ticket_action_events').select('status')
  await expect.poll(async () => (await recall.throwOnError()).data).toEqual([{ status: 'failed' }])
  // The second Juice joins the one tapped during the wait, which makes 6000 for 'Door'. The
  // heading 'New ticket' shows that the cart did not turn into the Window's ticket.
  await send(page, 'Juice')
  await expect(page.getByRole('heading', { name: 'New ticket' })).toBeVisible()
  await tapTab(page, 'Door')
  await tapButton(page, 'Save')

  // The window table does not pay yet. Its ticket is still in the cart when others order.
  await openTickets(page)
  await tapButton(page, /^Window, /)
  await tapButton(detail, 'Complete Ticket')
  await tapButton(page.getByRole('dialog').filter({ hasText: 'Split amount' }), 'Close')
  await tapTab(page, 'Checkout')
  // Either label may name the ticket in the cart. Hidden matches are filtered out because the
  // assertion fails when its locator finds more than one element.
  await expect(page.getByText(/^(• Window|Window \(1\))$/).filter({ visible: true })).toBeVisible()
  await send(page, 'Juice')
  await tapTab(page, 'No table')
  await page.getByRole('textbox', { name: 'Ticket name' }).fill('Asha')
  await tapButton(page, 'Update')
  await tapButton(page, 'New order')
  // Had the last Juice gone to the ticket left in the cart, Window would stand at 11000 and there
  // would be no row for Asha.
  await expect
    .poll(() => read('saved_orders', 'ticket_name,total_amount'))
    .toEqual([
      { ticket_name: 'Window', total_amount: 8000 },
      { ticket_name: 'Door', total_amount: 6000 },
      { ticket_name: 'Asha', total_amount: 3000 },
    ])
})

for (const { outcome, hasArrived } of [
  { outcome: 'has not reached the backend', hasArrived: false },
  { outcome: 'has reached it', hasArrived: true },
])
  test(`an order whose save got no answer, and ${outcome}, is on its table once, and asks nobody anything`, async ({
    page,
  }) => {
    const { add, read, location_id, openRegister } = await openStockedShop(page, [pilau, juice], 'Restaurant')
    await add('pos_tables', { name: 'Window', location_id })
    await openRegister()
    // The page sees a failed request in both cases. `route.fetch()` first lets the backend carry
    // out the save and drops its answer; without it the backend never hears of the order.
    await page.route(/save_tickets?_with_items/, async (route) => {
      if (hasArrived) await route.fetch()
      await route.abort()
    })
    await send(page, 'Pilau')
    await tapTab(page, 'Window')
    await tapButton(page, 'Save')
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await expectNoSale(page)

    await sell(page, 'Juice')
    // The save that is on its way gets no answer either.
    await page.unrouteAll({ behavior: 'wait' })
    // With the route gone, a repeated save can get through. If the first one had already arrived,
    // a repeat that was stored as a new order would show here as a second row.
    await expect
      .poll(() => read('saved_orders', 'ticket_name,status,total_amount'))
      .toEqual([{ ticket_name: 'Window', status: 'active', total_amount: 8000 }])
    await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 3000 }])

    await openTickets(page)
    await tapButton(page, /^Window, /)
    await tapButton(page, 'Complete Ticket')
    await tapButton(page, 'Cash')
    await tapButton(page, 'New Sale')
    await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 3000 }, { amount: 8000 }])
    await expect
      .poll(() => read('saved_orders', 'ticket_name,status'))
      .toEqual([{ ticket_name: 'Window', status: 'completed' }])
  })
