import { expect, type Locator, type Page } from '@playwright/test'

import { tap } from './hands'
import { itemButton } from './shop'

export { tap, waitForRest } from './hands'

// What a cashier's hands do.

export const tapButton = (page: Page | Locator, name: string | RegExp) =>
  tap(page.getByRole('button', { name, exact: true }))

export const tapItem = (page: Page, name: string) => tap(itemButton(page, name))

/** A phone has no room for the cart beside the items. */
export async function openCart(page: Page): Promise<void> {
  if (page.viewportSize()!.width < 600) await tapButton(page, /^\d+ items? • /)
}

/** A phone reaches the tickets through its menu. */
export async function openTickets(page: Page): Promise<void> {
  const tapTab = (name: string) => tap(page.getByRole('tab', { name, exact: true }))
  if (page.viewportSize()!.width >= 600) return tapTab('Tickets')
  await tapTab('More')
  await tapButton(page, 'Tickets')
}

export const expectNoSale = (page: Page) =>
  expect(page.getByRole('button', { name: /^Charge |^\d+ items? • / })).toHaveCount(0)

/** From the open cart to the paid sale. */
export async function payCash(page: Page): Promise<void> {
  await tapButton(page, /^Charge /)
  await tapButton(page, 'Cash')
  await expect(page.getByText('Payment Successful')).toBeVisible()
}

export async function sell(page: Page, name: string): Promise<void> {
  await tapItem(page, name)
  await openCart(page)
  await payCash(page)
  await tapButton(page, 'New Sale')
}

/** As a scanner does: key by key without a pause, then Enter, wherever the focus is. */
export async function scan(page: Page, code: string): Promise<void> {
  // `keyboard.type` waits for the page after each key: on a busy machine that is a pause, and ends the code.
  const timestamp = Date.now() / 1000
  const browser = await page.context().newCDPSession(page)
  const enter = { key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 }
  const digits = Array.from(code, (key) => ({ key, text: key }))
  for (const stroke of [...digits, enter])
    for (const type of ['keyDown', 'keyUp'] as const)
      await browser.send('Input.dispatchKeyEvent', { type, timestamp, ...stroke })
  await browser.detach()
}
