import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { type BrowserContext, chromium, expect, type Page, test } from '@playwright/test'

import { startSnippe } from '../test/snippe-gateway'
import { enterGatewaySettings } from './shop'
import { openStockedShop } from './stocked-shop'
import { openCart, tapButton, tapItem } from './till'

let profile: string
let browser: BrowserContext

test.beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'profile-'))
})
test.afterEach(async () => {
  await browser.close()
  rmSync(profile, { recursive: true })
})

/** With what the one before has left on the disk. */
async function startBrowser(): Promise<Page> {
  browser = await chromium.launchPersistentContext(profile)
  return browser.pages()[0]!
}

/** What the browser has not yet written to the disk is lost. */
async function cutPower(): Promise<void> {
  const session = await browser.browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  const ended = browser.waitForEvent('close')
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
  await ended
}

/** The disk is busy when the power is back: it takes so long for the copy of the settings. */
const slowDown = (page: Page, delayMs: number) =>
  page.addInitScript((delay) => {
    const open = indexedDB.open.bind(indexedDB)
    indexedDB.open = (...request) => {
      const opening = open(...request)
      const hold = (event: Event) => {
        event.stopImmediatePropagation()
        setTimeout(() => opening.dispatchEvent(new Event('success')), delay)
      }
      opening.addEventListener('success', hold, { once: true })
      return opening
    }
  }, delayMs)

test('a phone pays while the power is gone: the sale is recorded, and the cashier is told', async () => {
  const gateway = await startSnippe()
  const page = await startBrowser()
  const soda = { name: 'Soda', price: 1000, stock: 10 }
  const { read, openRegister, stockOf } = await openStockedShop(page, [soda])
  const [owner] = await read('pos_locations', 'user_id')
  await enterGatewaySettings(page, { ...gateway.settings, ...(owner as object) })
  await openRegister()
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, /^Charge /)
  await tapButton(page, /^Mobile Money/)
  await tapButton(page, /^M-Pesa/)
  await page.getByRole('textbox', { name: 'Mobile Number' }).fill('0712345678')
  await tapButton(page, 'Record Payment')
  // The register asks the gateway what has become of the payment.
  await expect.poll(() => gateway.requests.some(({ path }) => path.endsWith('-1'))).toBe(true)
  await cutPower()
  gateway.end('completed')

  const next = await startBrowser()
  await slowDown(next, 6000)
  await next.goto('/')
  await expect(next.getByText('Loading the register…')).toBeVisible()
  await expect(next.getByText(/The sale is recorded/)).toBeVisible()
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }])
  await expect.poll(() => stockOf('Soda')).toEqual({ left: 9, sold: [1] })
  await gateway.close()
})
