import { expect, type Page, test } from '@playwright/test'

import { centreOf } from './hands'
import { openStockedShop } from './stocked-shop'
import { openCart, tapButton, tapItem, waitForRest } from './till'

/** Clicks into a field and types at once, while the page is still busy with the click. */
async function typeOver(page: Page, name: string, text: string): Promise<void> {
  const field = page.getByRole('textbox', { name, exact: true })
  await waitForRest(field)
  await field.evaluate((input) => {
    const beBusy = () => {
      const end = performance.now() + 500
      while (performance.now() < end);
    }
    input.addEventListener('focus', beBusy, { once: true })
  })
  const click = { ...(await centreOf(field)), button: 'left', clickCount: 1 } as const
  const browser = await page.context().newCDPSession(page)
  // Awaiting each would let the page come to rest in between.
  await Promise.all([
    browser.send('Input.dispatchMouseEvent', { ...click, type: 'mousePressed' }),
    browser.send('Input.dispatchMouseEvent', { ...click, type: 'mouseReleased' }),
    ...Array.from(text, (key) => browser.send('Input.dispatchKeyEvent', { type: 'keyDown', text: key })),
  ])
  await browser.detach()
  await expect(field).toHaveValue(text)
}

test('a number that is typed right after the click replaces the old one', async ({ page }) => {
  const { openRegister } = await openStockedShop(page, [{ name: 'Soda', price: 3000, stock: 500 }])
  await openRegister()
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, /^Soda x1/)
  await typeOver(page, 'Quantity', '25')
  await typeOver(page, 'Unit price', '144')

  // The second click, or tap, places the cursor.
  const price = page.getByRole('textbox', { name: 'Unit price' })
  const beforeText = { position: { x: 4, y: 20 } }
  await price.click(beforeText)
  await page.keyboard.type('2')
  await price.tap(beforeText)
  await page.keyboard.type('3')
  await expect(price).toHaveValue('32144')

  // Whoever comes by Tab, or by a tap, types over it too.
  const quantity = page.getByRole('textbox', { name: 'Quantity' })
  await quantity.tap()
  await page.keyboard.type('26')
  await expect(quantity).toHaveValue('26')
  while (!(await price.evaluate((input) => input === document.activeElement)))
    await page.keyboard.press('Tab')
  // Eight keys in all would come as quickly as a scanned code.
  await page.keyboard.type('90')
  await tapButton(page, /^Save /)

  await tapButton(page, 'Charge TZS 2,340.00')
  await tapButton(page, 'Split amount')
  await typeOver(page, 'Payment amount', '144')
  await expect(page.getByText(/^TZS.2,196\.00 of TZS.2,340\.00 will remain/)).toBeVisible()
})
