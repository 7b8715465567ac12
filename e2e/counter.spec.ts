import { expect, test, type Locator, type Page } from '@playwright/test'

import { itemButton } from './shop'
import { openStockedShop } from './stocked-shop'
import { expectNoSale, openCart, payCash, scan, sell, tap, tapButton, tapItem, waitForRest } from './till'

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

const centreOf = async (target: Locator) => {
  const { x, y, width, height } = (await target.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** On a busy machine these tests are slower than a finger: the 400 ms in which a tap is not meant are stretched. */
async function withSlowShields(page: Page, work: () => Promise<void>) {
  const restoreTimers = await page.evaluateHandle(() => {
    const start = window.setTimeout
    const stretched = (work: () => void, ms?: number) => start(work, ms === 400 ? 3000 : ms)
    Object.assign(window, { setTimeout: stretched })
    const { now } = Date
    const began = now()
    Date.now = () => began + (now() - began) / 8
    return () => {
      Date.now = now
      Object.assign(window, { setTimeout: start })
    }
  })
  await work()
  await restoreTimers.evaluate((restore) => restore())
}

/** Two taps, the second as soon as the first has brought up `next`: on the same spot unless another is given. */
async function doubleTap(page: Page, target: Locator, next: Locator, spot?: { x: number; y: number }) {
  await target.click({ trial: true })
  await withSlowShields(page, async () => {
    const centre = await centreOf(target)
    await page.touchscreen.tap(centre.x, centre.y)
    await next.waitFor()
    await page.touchscreen.tap((spot ?? centre).x, (spot ?? centre).y)
  })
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

test.describe('with the build kept on the device', () => {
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

test('two taps on the last item in sight of a phone do not open the cart that comes up over it', async ({
  page,
}) => {
  await page.setViewportSize({ width: 390, height: 844 })
  const pies = Array.from({ length: 15 }, (_, index) => ({ name: `Pie ${index}`, price: 500, stock: 9 }))
  await openCounter(page, [soda, ...pies])
  const { x, y } = await centreOf(page.getByRole('tab', { name: 'Items' }))
  const cart = button(page, '1 item • TZS 500.00')
  await withSlowShields(page, async () => {
    await page.touchscreen.tap(x, y - 50)
    await cart.waitFor()
    await page.touchscreen.tap(x, y - 50)
  })
  await expect(async () => {
    await tap(cart)
    await expect(button(page, 'Charge TZS 500.00')).toBeVisible({ timeout: 1000 })
  }).toPass()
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

test('a finger that is under way presses nothing of what comes by itself, and no row that it pushes there', async ({
  page,
  context,
}) => {
  await openCounter(page, [soda, { name: 'Milk', price: 2000, stock: 0 }])
  const notice = button(page, 'OK')
  await withSlowShields(page, async () => {
    await tapItem(page, 'Milk')
    await notice.waitFor()
    const { x, y } = await centreOf(notice)
    await page.touchscreen.tap(x, y)
  })
  await tap(notice)

  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, /^Charge /)
  await waitForRest(button(page, 'Complimentary'))
  const { x, y } = await centreOf(button(page, 'Complimentary'))
  await withSlowShields(page, async () => {
    await context.setOffline(true)
    await page.getByText(/^You are offline/).waitFor()
    await page.touchscreen.tap(x, y)
  })
  await tapButton(page, 'Cash')
  await expect(page.getByText('Payment Successful')).toBeVisible()
})

test('a finger on its way to an item hits no other one that a change at the office puts there', async ({
  page,
}) => {
  const { office, itemId } = await openCounter(page, [soda, bread, { name: 'Water', price: 700, stock: 9 }])
  const { x, y } = await centreOf(itemButton(page, 'Bread'))
  await withSlowShields(page, async () => {
    await office.from('pos_items').update({ name: 'Apple' }).eq('id', itemId('Water')).throwOnError()
    await itemButton(page, 'Apple').waitFor()
    await page.touchscreen.tap(x, y)
  })
  await tapItem(page, 'Soda')
  await openCart(page)
  await expect(button(page, 'Charge TZS 1,000.00')).toBeVisible()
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
