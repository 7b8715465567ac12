import { type BrowserContext, expect, test } from '@playwright/test'

import { openStockedShop } from './stocked-shop'
import { sell, tapButton } from './till'

/** Overwrites the head of the register's file, as a power cut may, while no page has it open. */
async function damageFile(context: BrowserContext): Promise<void> {
  const page = await context.newPage()
  await page.route('**/nothing', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  await page.goto('/nothing')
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
  const push = /sync_offline_payment|record_inventory_movement/
  await context.route(push, (request) => request.abort())
  await sell(page, 'Soda')
  await sell(page, 'Soda')
  await page.close()
  await damageFile(context)
  await context.unroute(push)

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

  // The next thing that the register writes
  await page.evaluate(
    () => void (globalThis as never as { ClearOfflineDebugLogs(): void }).ClearOfflineDebugLogs(),
  )
  await openRegister()
  await expect(page.getByText(/This browser has deleted what the register kept/)).toBeVisible()
  await tapButton(page, 'OK')
  await sell(page, 'Soda')
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }, { amount: 1000 }])
})
