/*
 * Runs a restaurant's evening with key presses alone: signing in, a cash sale, a ticket on a table
 * that grows and is paid, a look at the takings, and signing out. Each button, tab, switch and
 * field chosen by name is reached by pressing Tab until it has the focus, and each stop on the way
 * must be visible. So the test fails both when something cannot be reached and when the focus gets
 * lost behind the screen.
 */
import { expect, type Locator, type Page, test } from '@playwright/test'

import { openStockedShop } from './stocked-shop'
import { waitForRest } from './till'

// A tablet with a keyboard, whose screen is not touched once.

test.skip(({ viewport }) => viewport!.width < 600, 'for a tablet')

/** Nobody presses Tab more often. */
const MOST_TABS = 60

/** Runs in the page. */
const isFocusShown = (): boolean => {
  // An element can hold the focus while it or a parent is transparent or hidden from screen
  // readers. Both count as not shown.
  const focused = document.activeElement!
  const isOpaque = focused.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  return isOpaque && !focused.closest('[aria-hidden=true]')
}

/**
 * Looks before it presses, so a target that already has the focus costs no Tab. The limit turns a
 * focus that goes round in circles into an error that names the target.
 */
async function tabTo(page: Page, target: Locator): Promise<void> {
  await waitForRest(target)
  for (let tabs = 0; tabs < MOST_TABS; tabs++) {
    if (await target.evaluate((element) => element === document.activeElement)) return
    await page.keyboard.press('Tab')
    expect(await page.evaluate(isFocusShown), `on the way to ${target}`).toBe(true)
  }
  throw new Error(`Tab does not lead to ${target}`)
}

async function choose(
  page: Page | Locator,
  name: string | RegExp,
  role: 'button' | 'tab' | 'switch' = 'button',
) {
  const target = page.getByRole(role, { name, exact: true })
  // The search may be narrowed to a dialog, but only a page has a keyboard, so a locator is traced
  // back to its page.
  const keyboard = 'keyboard' in page ? page : page.page()
  await tabTo(keyboard, target)
  await keyboard.keyboard.press('Enter')
}

async function type(page: Page, name: string, text: string): Promise<void> {
  await tabTo(page, page.getByRole('textbox', { name }))
  await page.keyboard.type(text)
}

async function payCash(page: Page): Promise<void> {
  await choose(page, 'Cash')
  await expect(page.getByText('Payment Successful')).toBeVisible()
  await choose(page, 'New Sale')
}

test('an evening by keyboard alone', async ({ page }) => {
  const items = [
    { name: 'Pilau', price: 8000, stock: 10 },
    { name: 'Juice', price: 3000, stock: 10 },
  ]
  const { add, read, location_id, owner } = await openStockedShop(page, items, 'Restaurant')
  // The ticket is sent to this table, and is later found under the table's name.
  await add('pos_tables', { name: 'Window', location_id })
  const detail = page.getByRole('dialog', { name: 'Ticket Details' })

  await choose(page, 'Sign in')
  await type(page, 'Email', owner.email)
  await page.keyboard.press('Enter')
  await type(page, 'Password', owner.password)
  await page.keyboard.press('Enter')

  await choose(page, /^Pilau, /)
  await choose(page, /^Charge /)
  const picker = page.getByRole('dialog')
  await picker.waitFor()
  // Leaving the payment sheet must keep the cart, or there would be nothing to charge the second
  // time.
  await page.keyboard.press('Escape')
  await expect(picker).toHaveCount(0)
  await choose(page, /^Charge /)
  await payCash(page)

  // What had the focus is gone with the paid cart: the way goes on at the last item, not at the top of the page.
  await page.keyboard.press('Tab')
  await expect(page.getByRole('button', { name: /^Pilau, / })).toBeFocused()
  await choose(page, /^Pilau, /)
  await choose(page, 'Send')
  await choose(page, 'Window', 'tab')
  await choose(page, /^Auto-print/, 'switch')
  await choose(page, 'Save')

  await choose(page, 'Tickets', 'tab')
  await choose(page, /^Window, /)
  // Adds to the ticket that is already open, which makes it 8,000 + 3,000 = 11,000.
  await choose(detail, 'Add Items')
  await choose(page, /^Juice, /)
  await choose(page, 'Send')
  await choose(page, /^Auto-print/, 'switch')
  await choose(page, 'Update')

  await choose(page, 'Tickets', 'tab')
  await choose(page, /^Window, /)
  await choose(detail, 'Complete Ticket')
  await payCash(page)

  await tabTo(page, page.getByRole('tab', { name: 'Tickets' }))
  // Among the tabs the arrow key moves the focus on from Tickets, and Enter opens the tab it lands
  // on.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  // 8,000 from the first sale and 11,000 from the ticket.
  await expect(page.getByText('19K', { exact: true }).first()).toBeVisible()
  await expect
    .poll(() => read('payments', 'amount'))
    .toEqual(expect.arrayContaining([{ amount: 8000 }, { amount: 11000 }]))

  await choose(page, 'More', 'tab')
  await choose(page, /^Sign out/i)
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
})
