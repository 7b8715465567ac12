import { expect, test } from '@playwright/test'

import { openTab } from './new-business'
import { itemButton, openShop, signIn } from './shop'
import { openStockedShop } from './stocked-shop'
import { tap, tapButton } from './till'

test('the whole catalog is loaded before the register opens, and is there the next day without a backend', async ({
  page,
  context,
}) => {
  await page.goto('/')
  const names = Array.from({ length: 80 }, (_, index) => `Soap ${index + 11}`)
  const shop = await openShop(page, 'Harbour Store', {
    items: Object.fromEntries(names.map((name) => [name, 900])),
  })
  let answer = () => {}
  const released = new Promise<void>((resolve) => (answer = resolve))
  await context.route(/\/rest\/v1\/pos_items/, (request) => released.then(() => request.continue()))
  await signIn(page, shop)
  await expect(page.getByRole('progressbar', { name: 'Loading' })).toBeVisible()
  await expect(page.getByRole('tab')).toHaveCount(0)
  answer()

  const findLastItem = async () => {
    await expect(itemButton(page, 'Soap 11')).toBeVisible()
    await expect(itemButton(page, 'Soap 90')).toHaveCount(0)
    await page.getByRole('textbox', { name: 'Search items' }).fill('soap 90')
    await expect(itemButton(page, 'Soap 90')).toBeVisible()
  }
  await findLastItem()

  // No answer at all is worse than a refusal: whoever waits for it waits for long.
  await context.route(/\/(auth|rest)\/v1\//, () => undefined)
  await page.clock.install({ time: Date.now() + 24 * 3_600_000 })
  await page.reload()
  await findLastItem()
})

test('a price changed elsewhere is on the screen within seconds, also after a start from the device', async ({
  page,
}) => {
  await page.goto('/')
  const shop = await openShop(page, 'Harbour Store', { items: { Chai: 1500 } })
  const setPrice = (price: number) =>
    shop.office.from('pos_variations').update({ price }).gt('price', 0).throwOnError()

  await signIn(page, shop)
  await expect(itemButton(page, 'Chai')).toContainText('1,500')
  await setPrice(1600)
  await expect(itemButton(page, 'Chai')).toContainText('1,600')

  await page.reload()
  await expect(itemButton(page, 'Chai')).toContainText('1,600')
  await setPrice(1700)
  await expect(itemButton(page, 'Chai')).toContainText('1,700')
})

test('who closes a category or a department is where they were in the list', async ({ page }) => {
  const { office, location_id, openRegister } = await openStockedShop(page, [])
  const shelves = Array.from({ length: 50 }, (_, index) => ({ name: `Shelf ${index + 11}`, location_id }))
  for (const table of ['pos_categories', 'pos_departments'])
    await office.from(table).insert(shelves).throwOnError()
  await openRegister()
  await openTab(page, 'Items')

  for (const list of ['Categories', 'Departments']) {
    await openTab(page, list)
    await page.getByRole('button', { name: /^Shelf 12, / }).hover()
    const shelf = page.getByRole('button', { name: /^Shelf 40, / })
    await expect(async () => {
      await page.mouse.wheel(0, 300)
      await expect(shelf).toBeInViewport({ timeout: 500 })
    }).toPass()
    await shelf.scrollIntoViewIfNeeded()
    const place = await shelf.boundingBox()

    await tap(shelf)
    await page.getByRole('textbox', { name: /^Search items/ }).fill('soap')
    // Neither Tab nor a screen reader finds it.
    await expect(shelf).toBeHidden()
    await tapButton(page, 'Go back')
    await expect(shelf).toBeInViewport()
    expect(await shelf.boundingBox()).toEqual(place)
  }
})

test('the sale screen leads to the first item, and its form to each field that it lacks', async ({
  page,
}) => {
  const { add, location_id, openRegister } = await openStockedShop(page, [])
  await add('pos_categories', { name: 'Drinks', location_id })
  const parent_id = await add('pos_categories', { name: 'Food', location_id })
  await add('pos_categories', { name: 'Bakery', location_id, parent_id })
  await openRegister()
  await tapButton(page, 'Add Your First Item')
  const save = async () => {
    await tapButton(page, 'Save')
    await tapButton(page, 'OK')
  }
  const enter = async (name: string, text: string) => {
    await save()
    const field = page.getByRole('textbox', { name, exact: true })
    await expect(field).toBeFocused()
    await field.fill(text)
  }
  await enter('Item name', 'Bread')
  await enter('Price', '500')
  await save()
  await tap(page.getByRole('radio', { name: 'Bakery' }))
  await enter('Stock quantity', '10')
  await tapButton(page, 'Save')
  await expect(itemButton(page, 'Bread')).toBeVisible()
})
