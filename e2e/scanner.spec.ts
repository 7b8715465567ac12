import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import * as path from 'node:path'

import { test as base, expect } from '@playwright/test'

import { drawBarcodeClip } from './barcode-clip'
import { itemButton } from './shop'
import { openStockedShop } from './stocked-shop'
import { scan, tap } from './till'

const EAN = '4006381333931'

const test = base.extend({
  launchOptions: async ({ launchOptions }, run) => {
    const folder = await mkdtemp(path.join(tmpdir(), 'register-camera-'))
    const clip = path.join(folder, 'barcode.y4m')
    await writeFile(clip, drawBarcodeClip(EAN))
    const args = [
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-video-capture=${clip}`,
    ]
    await run({ ...launchOptions, args })
    await rm(folder, { recursive: true })
  },
})

test('the camera reads an EAN-13 without a foreign host, and the till finds it stored with hyphens', async ({
  page,
  context,
}) => {
  await context.route(
    ({ hostname }) => !['localhost', '127.0.0.1'].includes(hostname),
    (route) => route.abort(),
  )
  const { openRegister } = await openStockedShop(page, [
    { name: 'Pen', price: 500, stock: 3, barcode: '400-6381-33393-1' },
  ])
  await openRegister()
  await expect(itemButton(page, 'Pen')).toBeVisible()

  const read = page.waitForEvent('console', (line) => line.text().includes('Barcode scanned:'))
  await page.goto('/barcode-scanner')
  expect((await read).text()).toContain(`ean13 ${EAN}`)
  await expect(page.getByRole('heading', { name: 'Scan Barcode' })).toBeHidden()

  await tap(page.getByRole('textbox', { name: 'Search items' }))
  await scan(page, EAN)
  await expect(page.getByText('Pen added to cart')).toBeVisible()
})
