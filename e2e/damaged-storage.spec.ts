import { type BrowserContext, expect, type Page, test } from '@playwright/test'

import { enterPin } from './new-business'
import { itemButton, openShop, signIn } from './shop'
import { openStockedShop } from './stocked-shop'
import { openCart, sell, tapButton, tapItem } from './till'

/** A page without a register, from which the register's files can be reached. */
async function openEmptyPage(context: BrowserContext): Promise<Page> {
  const page = await context.newPage()
  await page.route('**/nothing', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  await page.goto('/nothing')
  return page
}

/** Overwrites the head of the register's file, as a power cut may, while no page has it open. */
async function damageFile(context: BrowserContext): Promise<void> {
  const page = await openEmptyPage(context)
  await page.evaluate(async () => {
    const root = await navigator.storage.getDirectory()
    const folder = await root.getDirectoryHandle('expo-sqlite')
    for await (const handle of folder.values()) {
      const file = handle as FileSystemFileHandle
      const path = (await (await file.getFile()).slice(0, 512).text()).split('\0')[0]!
      if (!path.startsWith('/dunox_offline.db')) continue
      const writer = await file.createWritable({ keepExistingData: true })
      await writer.write({ type: 'write', position: 4096, data: new Uint8Array(5000).fill(7) })
      await writer.close()
    }
  })
  await page.close()
}

test('a register whose file is damaged opens, says what it saved, and sends the sales', async ({
  page,
  context,
}) => {
  const { read, openRegister } = await openStockedShop(page, [{ name: 'Soda', price: 1000, stock: 10 }])
  await openRegister()
  const uploads = /sync_offline_payment|record_inventory_movement/
  await context.route(uploads, (request) => request.abort())
  await sell(page, 'Soda')
  await sell(page, 'Soda')
  await page.close()
  await damageFile(context)
  await context.unroute(uploads)

  const next = await context.newPage()
  await next.goto('/')
  await expect(next.getByText(/Saved of what was not sent yet: 2 sales/)).toBeVisible()
  await tapButton(next, 'OK')
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }, { amount: 1000 }])
  await sell(next, 'Soda')
})

test('when a browser clears its storage under the page, the register begins anew and says so', async ({
  page,
}) => {
  const { read, openRegister } = await openStockedShop(page, [{ name: 'Soda', price: 1000, stock: 10 }])
  await openRegister()
  await sell(page, 'Soda')
  await expect.poll(() => read('payments', 'amount')).toHaveLength(1)
  const browser = await page.context().newCDPSession(page)
  const { origin } = new URL(page.url())
  await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' })

  // The register notices when it writes the next time.
  await page.evaluate(
    () => void (globalThis as never as { ClearOfflineDebugLogs(): void }).ClearOfflineDebugLogs(),
  )
  await openRegister()
  await expect(page.getByText(/This browser has deleted what the register kept/)).toBeVisible()
  await tapButton(page, 'OK')
  await sell(page, 'Soda')
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }, { amount: 1000 }])
})

/** A file, as a worker sees it: no page may open one so. */
interface Holdable {
  createSyncAccessHandle: () => Promise<unknown>
}

/**
 * Keeps the register's files open, as the worker of a page does for a moment after the page's end. False when another
 * worker still has them. Runs in the page.
 */
async function holdFiles(): Promise<boolean> {
  const hold = async () => {
    const root = await navigator.storage.getDirectory()
    const folder = await root.getDirectoryHandle('expo-sqlite')
    const held: unknown[] = Object.assign(self, { held: [] }).held
    for await (const file of folder.values())
      held.push(await (file as unknown as Holdable).createSyncAccessHandle())
  }
  const script = `(${hold})().then(() => postMessage(true), () => postMessage(false))`
  const worker = new Worker(URL.createObjectURL(new Blob([script])))
  const isHeld = await new Promise<boolean>((resolve) => (worker.onmessage = ({ data }) => resolve(data)))
  if (!isHeld) worker.terminate()
  return isHeld
}

test('a register waits for the files that the page before still holds', async ({ page, context }) => {
  const { openRegister } = await openStockedShop(page, [{ name: 'Soda', price: 1000, stock: 10 }])
  await openRegister()
  await expect(itemButton(page, 'Soda')).toBeVisible()
  await page.close()
  const ending = await openEmptyPage(context)
  await expect.poll(() => ending.evaluate(holdFiles)).toBe(true)

  const next = await context.newPage()
  await next.goto('/')
  const listClaims = async () => (await navigator.locks.query()).held!.map(({ name }) => name)
  await expect.poll(() => ending.evaluate(listClaims)).toContain('sqlite:dunox_offline.db')
  await ending.close()
  await expect(itemButton(next, 'Soda')).toBeVisible()
})

/** Runs in the worker that writes the register's files, before anything else there. */
function refuseWhileFull(): void {
  const { prototype } = (globalThis as never as { FileSystemSyncAccessHandle: { prototype: Writable } })
    .FileSystemSyncAccessHandle
  const { write } = prototype
  let isFull = false
  new BroadcastChannel('disk').onmessage = ({ data }) => (isFull = data as boolean)
  prototype.write = function (...args) {
    if (isFull) throw new DOMException('No space available for this operation', 'QuotaExceededError')
    return write.apply(this, args)
  }
}

interface Writable {
  write: (...args: unknown[]) => number
}

/** Replaces settings and leaves no other copy of them. Runs in the page. */
async function replaceSettings(texts: (readonly [string, string])[]): Promise<void> {
  for (const [key, text] of texts) localStorage.setItem(key, text)
  await new Promise((done) => (indexedDB.deleteDatabase('settings').onsuccess = () => done(null)))
}

/** Fills the room for settings to its last character, or makes it free again. Runs in the page. */
function fillSettings(isFull: boolean): void {
  localStorage.removeItem('filler')
  let text = ''
  for (let size = 2 ** 23; isFull && size >= 1; size /= 2) {
    try {
      localStorage.setItem('filler', text + 'x'.repeat(size))
      text += 'x'.repeat(size)
    } catch {
      // There is no room for so much: half of it is tried next.
    }
  }
}

test('without room on the disk a sale is refused in plain words, and with some it is taken', async ({
  page,
  context,
}) => {
  await context.route(/\/worker-\w+\.js$/, async (route) => {
    const response = await route.fetch()
    await route.fulfill({ response, body: `(${refuseWhileFull})();${await response.text()}` })
  })
  const setFull = async (isFull: boolean) => {
    await page.evaluate(fillSettings, isFull)
    await page.evaluate((full) => new BroadcastChannel('disk').postMessage(full), isFull)
  }
  const { read, openRegister } = await openStockedShop(page, [{ name: 'Soda', price: 1000, stock: 10 }])
  await openRegister()
  await tapItem(page, 'Soda')
  await openCart(page)
  await setFull(true)
  await tapButton(page, /^Charge /)
  await tapButton(page, 'Cash')
  await expect(page.getByText(/^The storage of this device is full/)).toBeVisible()
  await setFull(false)
  await tapButton(page, 'Retry')
  await expect(page.getByText('Payment Successful')).toBeVisible()
  await tapButton(page, 'New Sale')
  await sell(page, 'Soda')
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }, { amount: 1000 }])
})

const DAMAGES: Record<string, (text: string) => string> = {
  junk: () => '\u0007{x',
  'nothing left': () => '',
  'the first half': (text) => text.slice(0, text.length / 2),
  'a list': () => '[]',
  'a text': () => '"x"',
  null: () => 'null',
}

test('a register opens whatever is left of its settings, and sends its sales', async ({ page, context }) => {
  await page.goto('/')
  const shop = await openShop(page, 'Harbour Store', { items: { Soda: 1000 }, cashiers: { Neema: '2222' } })
  const uploads = /sync_offline_payment/
  await context.route(uploads, (request) => request.abort())
  await signIn(page, shop)
  await enterPin(page, '2222')
  await sell(page, 'Soda')
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  await page.route('**/nothing', (route) => route.fulfill({ contentType: 'text/html', body: '' }))

  const keys = () => page.evaluate(() => Object.keys(localStorage).join())

  for (const [left, damage] of Object.entries(DAMAGES)) {
    await tapItem(page, 'Soda')
    await expect.poll(keys).toContain('cart-recovery')
    await page.goto('/nothing')
    // The register's page writes this while it ends, which may be after the next one has come.
    await expect.poll(keys).toContain('left-cart')
    const stored = await page.evaluate(() => Object.entries(localStorage))
    // Without its session a register asks for the password.
    const damaged = stored.filter(([key]) => !key.endsWith('-auth-token'))
    expect(damaged.length).toBeGreaterThan(10)
    const texts = damaged.map(([key, text]) => [key, damage(String(text))] as const)
    await page.evaluate(replaceSettings, texts)
    await page.goto('/')
    await test.step(left, () => enterPin(page, '2222'))
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }
  expect(errors).toEqual([])
  await context.unroute(uploads)
  await sell(page, 'Soda')
  const sales = shop.office.from('payments').select('amount')
  await expect.poll(async () => (await sales).data).toEqual([{ amount: 1000 }, { amount: 1000 }])
})
