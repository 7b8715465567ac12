import { expect, test, type Locator, type Page } from '@playwright/test'

import { centreOf, type Spot, tap, touch, waitForRest } from './hands'
import { itemButton } from './shop'
import { openStockedShop } from './stocked-shop'
import { expectNoSale, openCart, payCash, scan, sell, tapButton, tapItem } from './till'

const soda = { name: 'Soda', price: 1000, stock: 10, barcode: '2000000010113' }
const bread = { name: 'Bread', price: 2500, stock: 10 }

async function openCounter(page: Page, wares = [soda, bread]) {
  const shop = await openStockedShop(page, wares)
  await shop.openRegister()
  await expect(itemButton(page, 'Soda')).toBeVisible()
  return shop
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const goBack = (page: Page) => page.evaluate(() => history.back())

/** Two taps, the second as soon as the first has brought up `next`: on the same spot by default. */
async function doubleTap(page: Page, target: Locator, next: Locator, spot?: Spot) {
  await target.click({ trial: true })
  const centre = await centreOf(target)
  await touch(page, centre)
  await next.waitFor()
  await touch(page, spot ?? centre, 150)
}

test('a scan is a scan wherever the focus is', async ({ page }) => {
  const { read } = await openCounter(page)
  await tapItem(page, 'Bread')
  await scan(page, soda.barcode)
  await expect(page.getByText('Soda added to cart')).toBeVisible()

  const search = page.getByRole('textbox', { name: 'Search items' })
  await search.fill('bre')
  await scan(page, soda.barcode)
  await expect(search).toHaveValue('')

  await openCart(page)
  await expect(button(page, /^Soda x2/)).toBeVisible()
  await scan(page, soda.barcode)
  await tapButton(page, 'Charge TZS 5,500.00')

  // While the sale is being paid, a scan adds nothing and presses nothing.
  await button(page, 'Cash').focus()
  await scan(page, soda.barcode)
  await tapButton(page, 'Cash')
  await tapButton(page, 'New Sale')
  await expect(itemButton(page, 'Soda')).toBeVisible()

  await scan(page, soda.barcode)
  await openCart(page)
  await payCash(page)
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 5500 }, { amount: 1000 }])
})

test('Enter on its own still presses the item that has the focus', async ({ page }) => {
  await openCounter(page)
  await tapItem(page, 'Bread')
  await page.keyboard.press('Enter')
  await openCart(page)
  await expect(button(page, /^Bread x2/)).toBeVisible()
})

test.describe('with the build stored on the device', () => {
  test.use({ serviceWorkers: 'allow' })

  test('the register starts again without a network, and sells', async ({ page, context }) => {
    const { read } = await openCounter(page)
    await page.waitForFunction(() => navigator.serviceWorker.controller)
    await context.setOffline(true)
    await page.reload()
    expect(await page.evaluate(() => crossOriginIsolated)).toBe(true)
    await sell(page, 'Soda')
    await context.setOffline(false)
    await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }])
  })
})

test('Back closes the topmost sheet, and after a payment it is "New Sale"', async ({ page }) => {
  const { read } = await openCounter(page)
  await page.getByRole('tab', { name: 'More' }).click()
  await page.getByRole('tab', { name: 'Checkout' }).click()
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, /^Soda x1/)
  const editor = page.getByRole('dialog', { name: 'Soda' })
  await tapButton(editor, 'Add discount')
  await expect(page.getByText('Item Discount')).toBeVisible()

  await goBack(page)
  await expect(page.getByText('Item Discount')).toBeHidden()
  await expect(editor).toBeVisible()
  await goBack(page)
  await expect(page.getByText('Unit price')).toBeHidden()

  await tapButton(page, /^Charge /)
  await expect(button(page, 'Cash')).toBeVisible()
  await goBack(page)
  await expect(button(page, 'Cash')).toBeHidden()

  await openCart(page)
  await payCash(page)
  await expect(button(page, 'New Sale')).toBeVisible()
  await goBack(page)
  await expect(itemButton(page, 'Soda')).toBeVisible()
  await expectNoSale(page)
  await sell(page, 'Bread')
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }, { amount: 2500 }])
})

test('the second tap of a double tap hits nothing', async ({ page }) => {
  const { add, read, openRegister } = await openStockedShop(page, [soda])
  const permissions = { pos: { read: true, update: true, charge_cart: true } }
  const job_role_id = await add('job_roles', { name: 'Till', level: 50, permissions })
  await add('team_members', { preferred_name: 'Juma', job_role_id, pin_code: '3333' })
  await openRegister()
  for (let digit = 0; digit < 4; digit++) await tapButton(page, '3')
  await tapItem(page, 'Soda')
  await openCart(page)

  await doubleTap(page, button(page, /^Soda x1/), button(page, 'Remove Soda'))
  await doubleTap(page, button(page, /^Save /), button(page, /^Charge /))
  await doubleTap(page, button(page, /^Charge /), button(page, 'Cash'))
  await doubleTap(page, button(page, 'Cash'), page.getByText('Payment Successful'))
  await doubleTap(page, button(page, 'New Sale'), itemButton(page, 'Soda'))

  await expectNoSale(page)
  await sell(page, 'Soda')
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }, { amount: 1000 }])
  expect(await read('clock_sessions', 'is_active')).toEqual([{ is_active: true }])
})

test('two taps on an item add two', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await openCounter(page)
  await doubleTap(page, itemButton(page, 'Soda'), button(page, /^1 item/))
  await expect(button(page, /^2 items/)).toBeVisible()
})

test('two taps on the last item in sight of a phone add two: no cart comes up over it', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  const tarts = Array.from({ length: 15 }, (_, index) => ({ name: `Tart ${index}`, price: 500, stock: 9 }))
  await openCounter(page, [soda, ...tarts])
  await waitForRest(itemButton(page, 'Soda'))
  const { x, y } = await centreOf(page.getByRole('tab', { name: 'Items' }))
  const lowest = await page.evaluate(
    (spot) => {
      const isItem = () =>
        document.elementFromPoint(spot.x, spot.y)?.closest('[role=button]')?.ariaLabel?.startsWith('Tart')
      while (spot.y > 0 && !isItem()) spot.y--
      return spot
    },
    { x, y },
  )
  await touch(page, lowest)
  await button(page, '1 item • TZS 500.00').waitFor()
  await touch(page, lowest, 150)
  await expect(button(page, '2 items • TZS 1,000.00')).toBeVisible()
})

/** All buttons that are at a spot, from now on. */
const watchSpot = (page: Page, spot: { x: number; y: number }) =>
  page.evaluateHandle(({ x, y }) => {
    const seen = new Set<string>()
    const look = () => {
      const pressable = document.elementFromPoint(x, y)?.closest('[role=button]')
      if (pressable) seen.add(pressable.textContent)
      requestAnimationFrame(look)
    }
    look()
    return seen
  }, spot)

test('no button that slides in passes beneath the finger, nor where it goes next', async ({ page }) => {
  await openCounter(page)
  const charge = button(page, /^Charge /)
  const next = button(page, 'Lipa Namba')
  await tapItem(page, 'Soda')
  await openCart(page)
  await tap(charge)
  await waitForRest(next)
  const nextSpot = await centreOf(next)
  await tapButton(page, 'Close')
  await openCart(page)
  // The cart slides in first.
  await charge.click({ trial: true })

  const beneath = await watchSpot(page, await centreOf(charge))
  const there = await watchSpot(page, nextSpot)
  await doubleTap(page, charge, button(page, 'Cash'))
  await next.click({ trial: true })
  expect(await beneath.evaluate((seen) => [...seen])).toEqual([expect.stringMatching(/^Charge/)])
  // Some icons are texts.
  expect(await there.evaluate((seen) => [...seen].join())).not.toContain('Cash')
})

test('a tap on another spot is meant, however quickly it comes', async ({ page }) => {
  const { add, itemId, location_id, openRegister } = await openStockedShop(page, [soda, bread])
  const group_id = await add('pos_modifier_groups', { name: 'Slicing', location_id })
  await add('pos_modifier_options', { group_id, name: 'Thin', price: 0 })
  await add('pos_item_modifier_groups', { group_id, item_id: itemId('Bread') })
  await openRegister()
  await tapItem(page, 'Soda')
  const next = await centreOf(itemButton(page, 'Soda'))
  await tapItem(page, 'Bread')
  const sheet = page.getByRole('dialog', { name: 'Bread' })
  await expect(sheet.getByText('SLICING')).toBeVisible()
  await doubleTap(page, sheet.getByRole('button', { name: /^Add( TZS|$)/ }), itemButton(page, 'Soda'), next)
  await openCart(page)
  await expect(button(page, /^Soda x2/)).toBeVisible()
})

test('what the office renames keeps its place until the next sale', async ({ page }) => {
  const { office, itemId } = await openCounter(page, [soda, bread, { name: 'Water', price: 700, stock: 9 }])
  const place = await centreOf(itemButton(page, 'Bread'))
  await tapItem(page, 'Soda')
  await office.from('pos_items').update({ name: 'Apple' }).eq('id', itemId('Water')).throwOnError()
  await itemButton(page, 'Apple').waitFor()
  await touch(page, place)
  await openCart(page)
  await expect(button(page, 'Charge TZS 3,500.00')).toBeVisible()
  await payCash(page)
  await tapButton(page, 'New Sale')
  await expect.poll(() => centreOf(itemButton(page, 'Apple'))).toEqual(place)
})

test('a tap goes through what the register says of the last item', async ({ page }) => {
  const tarts = Array.from({ length: 24 }, (_, index) => ({ name: `Tart ${index}`, price: 500, stock: 9 }))
  await openCounter(page, [soda, ...tarts])
  // Looked up within the page, from before the scan on: on a busy machine it could be gone before it is looked for.
  const lookup = page.waitForFunction(() => {
    const toast = document.querySelector('[role=status]')
    const isSlidingIn = document.getAnimations().some(({ playState }) => playState === 'running')
    if (!toast?.textContent.includes('Soda added to cart') || isSlidingIn) return null
    const { x, y, width, height } = toast.getBoundingClientRect()
    // Some of these lie between two items.
    const spots = [1, 2, 3].flatMap((column) =>
      [1, 2, 3].map((row) => ({ x: x + (width * column) / 4, y: y + (height * row) / 4 })),
    )
    const itemAt = (spot: { x: number; y: number }) =>
      document.elementFromPoint(spot.x, spot.y)?.closest('[role=button][aria-label^=Tart]')
    return spots.find(itemAt) ?? null
  })
  await scan(page, soda.barcode)
  await touch(page, (await (await lookup).jsonValue())!)
  await openCart(page)
  await expect(button(page, 'Charge TZS 1,500.00')).toBeVisible()
})

test('a notice in the middle of the screen takes no tap, not even while it fades', async ({ page }) => {
  await openCounter(page)
  await tapItem(page, 'Bread')
  await openCart(page)
  await tapButton(page, /^Bread x1/)
  // Looks at each frame, from before the notice until it is gone.
  const takesTaps = page.evaluate(async () => {
    const frame = () => new Promise(requestAnimationFrame)
    const find = () =>
      [...document.querySelectorAll('*')].findLast(
        (part) => part.textContent === 'Scanned. It is added when this is closed.',
      )
    while (!find()) await frame()
    let isHit = false
    for (let notice = find(); notice; notice = find()) {
      const { x, y, width, height } = notice.getBoundingClientRect()
      isHit ||= notice.contains(document.elementFromPoint(x + width / 2, y + height / 2))
      await frame()
    }
    return isHit
  })
  await scan(page, soda.barcode)
  expect(await takesTaps).toBe(false)
})

test("a ticket's name that is typed at once is in its field", async ({ page }) => {
  const { openRegister, read } = await openStockedShop(page, [soda], 'Restaurant')
  await openRegister()
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, 'Send')
  const name = page.getByRole('textbox', { name: 'Ticket name' })
  await name.waitFor({ state: 'attached' })
  await page.keyboard.type('Asha', { delay: 60 })
  await expect(name).toHaveValue('Asha')
  await page.keyboard.press('Enter')
  await expect.poll(() => read('saved_orders', 'ticket_name')).toEqual([{ ticket_name: 'Asha' }])
})

test('the sale screen stays beneath the payment, out of reach, and is as new for the next sale', async ({
  page,
}) => {
  await openCounter(page)
  const search = page.getByRole('textbox', { name: 'Search items' })
  const screen = (await search.elementHandle())!
  for (let sale = 0; sale < 2; sale++) {
    await search.fill('sod')
    await expect(itemButton(page, 'Bread')).toBeHidden()
    await tapItem(page, 'Soda')
    await openCart(page)
    await payCash(page)
    for (let step = 0; step < 12; step++) {
      await page.keyboard.press('Tab')
      expect(await screen.evaluate((field) => document.activeElement === field)).toBe(false)
    }
    await tapButton(page, 'New Sale')
    await expect(itemButton(page, 'Bread')).toBeVisible()
    await expect(search).toHaveValue('')
    expect(await screen.evaluate((field) => field.isConnected)).toBe(true)
  }
})

test('after a payment, a scan begins the next sale', async ({ page }) => {
  const { read } = await openCounter(page)
  await tapItem(page, 'Bread')
  await openCart(page)
  await payCash(page)
  await scan(page, soda.barcode)
  await expect(page.getByText('Soda added to cart')).toBeVisible()
  await openCart(page)
  await payCash(page)
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 2500 }, { amount: 1000 }])
})

test('long names and a narrow tablet cut off no number', async ({ page }) => {
  const name = 'Extra large family pack of whole grain breakfast biscuits with honey and nuts'
  await page.setViewportSize({ width: 768, height: 1024 })
  await openCounter(page, [soda, { name, price: 125_000, stock: 5 }])
  await tapItem(page, name)

  const isWhole = (text: Locator) =>
    text.evaluate(
      (shown) => shown.scrollWidth <= shown.clientWidth && shown.scrollHeight <= shown.clientHeight + 1,
    )
  expect(await isWhole(itemButton(page, name).getByText('TZS 125,000.00'))).toBe(true)
  await expect(page.getByText('x1', { exact: true })).toBeInViewport({ ratio: 1 })
  const search = await page.getByRole('textbox', { name: 'Search items' }).boundingBox()
  const viewSwitch = await button(page, 'Show items as a list').boundingBox()
  expect(search!.y).toBeGreaterThanOrEqual(viewSwitch!.y + viewSwitch!.height)
})

test('on a narrow phone, names give way to figures', async ({ page }) => {
  const name = 'MAFUTA_YA_KUPIKIA_LITA_TANO_KORIE'
  await page.setViewportSize({ width: 360, height: 780 })
  const { add, location_id, openRegister } = await openStockedShop(page, [{ name, price: 3000, stock: 5 }])
  const levy = { name: 'Tourism development levy', rate: 3, apply_to_all: true }
  await add('pos_taxes', { ...levy, collection_method: 'inclusive', location_id })
  await openRegister()
  const expectOneLine = async (text: Locator) => {
    await expect(text).toBeInViewport({ ratio: 1 })
    expect((await text.boundingBox())!.height).toBeLessThan(30)
  }

  await expectOneLine(itemButton(page, name).getByText('TZS 3,000.00'))
  await tapItem(page, name)
  await openCart(page)
  const line = button(page, /^MAFUTA.* x1/)
  const [count, amount] = [line.getByText('x1'), line.getByText('TZS 3,000.00')]
  const { x, width } = (await count.boundingBox())!
  expect(x + width).toBeLessThan((await amount.boundingBox())!.x)
  await payCash(page)
  await tapButton(page, 'New Sale')

  await tap(page.getByRole('tab', { name: 'Trans.' }))
  await tapButton(page, /^TZS 3,000.00, /)
  await expectOneLine(page.getByText('TZS 87.38'))
  await tapButton(page, 'Close')
  await tap(page.getByRole('tab', { name: 'More' }))
  await expectOneLine(page.getByText('Beta'))
})
