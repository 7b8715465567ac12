/*
 * Tests the ways a barcode gets into the register: through the camera and from a scanner that
 * types. Chromium is started with a fake camera that plays a clip of one drawn barcode, so any
 * screen that opens the camera sees the same code. The tests then follow that code to the search,
 * the cart or the form of a new item. The last one also follows a large photo through the form to
 * the stored image.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import * as path from 'node:path'

import { test as base, expect } from '@playwright/test'

import { drawBarcodeClip } from './barcode-clip'
import { openTab } from './new-business'
import { itemButton } from './shop'
import { openStockedShop } from './stocked-shop'
import { scan, tap, tapButton } from './till'

/**
 * The last digit is the check digit. With weights 1 and 3 in turn the first twelve add up to 89,
 * and 1 more makes a multiple of ten. Another number needs its own check digit to be a valid
 * EAN-13.
 */
const EAN = '4006381333931'

const test = base.extend({
  // The camera is chosen by browser flags, so the clip must be on disk before the launch.
  launchOptions: async ({ launchOptions }, run) => {
    const folder = await mkdtemp(path.join(tmpdir(), 'register-camera-'))
    const clip = path.join(folder, 'barcode.y4m')
    await writeFile(clip, drawBarcodeClip(EAN))
    const args = [
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-video-capture=${clip}`,
    ]
    // These args take the place of any set in the configuration. The call returns when the browser
    // is no longer needed, and only then may the folder go.
    await run({ ...launchOptions, args })
    await rm(folder, { recursive: true })
  },
})

test('the camera reads an EAN-13 without a foreign host, and the till finds it stored with hyphens', async ({
  page,
  context,
}) => {
  // Set before the register is opened, so that its first load is held to local hosts as well.
  await context.route(
    ({ hostname }) => !['localhost', '127.0.0.1'].includes(hostname),
    (route) => route.abort(),
  )
  const { openRegister } = await openStockedShop(page, [
    { name: 'Pen', price: 500, stock: 3, barcode: '400-6381-33393-1' },
  ])
  await openRegister()
  await expect(itemButton(page, 'Pen')).toBeVisible()

  // Listening starts before the page is opened, or a quick read could be logged before anyone
  // waits for it.
  const read = page.waitForEvent('console', (line) => line.text().includes('Barcode scanned:'))
  await page.goto('/barcode-scanner')
  expect((await read).text()).toContain(`ean13 ${EAN}`)
  await expect(page.getByRole('heading', { name: 'Scan Barcode' })).toBeHidden()

  await tap(page.getByRole('textbox', { name: 'Search items' }))
  await scan(page, EAN)
  await expect(page.getByText('Pen added to cart')).toBeVisible()
})

test('ten goods are sold by the camera alone', async ({ page }) => {
  const { openRegister } = await openStockedShop(page, [{ name: 'Pen', price: 500, stock: 12, barcode: EAN }])
  await openRegister()
  for (let count = 1; count <= 10; count++) {
    await tapButton(page, 'Scan barcode')
    // The sum must show before the next scan starts: 500 after the first, 1,500 after the third,
    // 5,000 after the tenth. The grouping comma comes from the 'en' locale. A stock of 12 leaves
    // room for all ten.
    const sum = `(Charge|items? •) .*${(count * 500).toLocaleString('en')}`
    await expect(page.getByRole('button', { name: new RegExp(sum) })).toBeVisible()
  }
})

test('a scanner that types fills the barcode of a new item, and its photo is stored small', async ({
  page,
}) => {
  const shop = await openStockedShop(page, [{ name: 'Pen', price: 500, stock: 3 }])
  await shop.add('pos_categories', { name: 'Washing', location_id: shop.location_id })
  await shop.openRegister()
  await openTab(page, 'Items')
  await tapButton(page, 'Create')
  const barcode = page.getByRole('textbox', { name: 'Barcode (optional)' })
  await expect(barcode).toBeVisible()
  // The cross has the focus now.
  await scan(page, EAN)
  await expect(barcode).toHaveValue(EAN)
  const name = page.getByRole('textbox', { name: 'Item name' })
  await name.fill('Soap')
  // This time the name field was the last one filled. The code must replace the earlier barcode
  // and leave no digits behind in the name.
  await scan(page, '96385074')
  await expect(barcode).toHaveValue('96385074')
  await expect(name).toHaveValue('Soap')

  const photo = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 3000, height: 3000 })
    const context = canvas.getContext('2d')!
    // Thousands of squares in random places and colours compress badly, which keeps the JPEG above
    // the million bytes checked below. A plain canvas would be small from the start and prove
    // nothing.
    for (let spot = 0; spot < 20_000; spot++) {
      context.fillStyle = `hsl(${Math.random() * 360} 80% 50%)`
      context.fillRect(Math.random() * 3000, Math.random() * 3000, 60, 60)
    }
    return canvas.toDataURL('image/jpeg', 0.95).split(',')[1]!
  })
  const original = Buffer.from(photo, 'base64')
  expect(original.length).toBeGreaterThan(1_000_000)
  await tapButton(page, 'Edit POS tile')
  const choosing = page.waitForEvent('filechooser')
  await tapButton(page, 'Choose from library')
  await (await choosing).setFiles({ name: 'soap.jpg', mimeType: 'image/jpeg', buffer: original })
  await tapButton(page.getByRole('dialog', { name: 'Edit POS tile' }), 'Save')

  await page.getByRole('textbox', { name: 'Price' }).fill('900')
  await page.getByRole('textbox', { name: 'Stock quantity' }).fill('3')
  await tapButton(page, /^Categories/)
  await tap(page.getByRole('radio', { name: 'Washing' }))
  await tapButton(page.getByRole('dialog', { name: 'Create item' }), 'Save')
  await expect(barcode).toBeHidden()
  // Read once, without polling, so it relies on the form having closed after the save.
  const [soap] = (await shop.read('pos_items', 'image_url', { name: 'Soap' })) as unknown as {
    image_url: string
  }[]
  const stored = await (await fetch(soap!.image_url)).arrayBuffer()
  expect(stored.byteLength).toBeLessThan(80_000)
})
