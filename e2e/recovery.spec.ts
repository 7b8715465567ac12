import { expect, type Page, test } from '@playwright/test'

import { openTab } from './new-business'
import { openStockedShop } from './stocked-shop'
import { expectNoSale, openCart, payCash, tapButton, tapItem } from './till'

test('the network goes and returns under a cashier: the banner comes and goes, the cart stays', async ({
  page,
  context,
}) => {
  const { read, openRegister } = await openStockedShop(page, [
    { name: 'Soda', price: 1000, stock: 10 },
    { name: 'Bread', price: 2500, stock: 10 },
  ])
  await openRegister()
  await tapItem(page, 'Soda')
  const banner = page.getByText('No internet connection')

  await context.setOffline(true)
  await expect(banner).toBeVisible()
  await tapItem(page, 'Bread')

  const sync = page.waitForEvent('console', (line) => line.text().startsWith('Inventory ledger sync result:'))
  await context.setOffline(false)
  await expect(banner).toBeHidden()
  await sync

  await openCart(page)
  await expect(page.getByRole('button', { name: 'Charge TZS 3,500.00' })).toBeVisible()
  await payCash(page)
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 3500 }])
})

const soda = { name: 'Soda', price: 1000, stock: 10 }

test('while the platform refuses the project the register sells on, and says why as long as it holds', async ({
  page,
  context,
}) => {
  const { read, openRegister } = await openStockedShop(page, [soda])
  await openRegister()
  await tapItem(page, 'Soda')
  const backend = /\/(auth|rest)\/v1\//
  const refuseAll = async (status: number) => {
    await context.unroute(backend)
    await context.route(backend, (request) => request.fulfill({ status, json: { message: 'Closed' } }))
  }

  await refuseAll(402)
  await openCart(page)
  await payCash(page)
  await tapButton(page, 'New Sale')
  await expect(page.getByText(/its bill is overdue/)).toBeVisible()
  await refuseAll(401)
  await expect(page.getByText(/no longer takes this app's key/)).toBeVisible()
  await context.unroute(backend)
  await expect(page.getByText(/Sales are kept on this device/)).toBeHidden()
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }])
})

/** On the sale screen. */
const expectOneSoda = (page: Page) =>
  expect(page.getByRole('button', { name: /^(1 item • |Charge )TZS 1,000\.00/ })).toBeVisible()

test('a reload, Back and Forward leave the cart as it is', async ({ page }) => {
  const { read, openRegister } = await openStockedShop(page, [soda])
  const back = () => page.evaluate(() => history.back())
  await openRegister()
  await tapItem(page, 'Soda')
  await back()
  await openTab(page, 'More')
  await page.reload()
  await openTab(page, 'Checkout')
  await expectOneSoda(page)

  await back()
  await expect(page.getByRole('tab', { name: 'More', selected: true })).toBeVisible()
  await openTab(page, 'Checkout')
  await expectOneSoda(page)
  await expect(async () => {
    await back()
    expect(page.url()).toBe('about:blank')
  }).toPass()
  await page.goForward()
  await openTab(page, 'Checkout')
  await expectOneSoda(page)
  await openCart(page)
  await payCash(page)
  await page.reload()
  await expect(page.getByText(/Do not charge it again/)).toBeVisible()
  await tapButton(page, 'OK')
  await expectNoSale(page)
  await expect.poll(() => read('payments', 'amount')).toEqual([{ amount: 1000 }])
})

test('a screen whose file does not come takes neither the register nor the cart away', async ({
  page,
  context,
}) => {
  const { openRegister } = await openStockedShop(page, [soda])
  await openRegister()
  await tapItem(page, 'Soda')

  const menu = /\/menu-\w+\.js$/
  await context.route(menu, (request) => request.abort())
  await openTab(page, 'More')
  await expect(page.getByText(/^This screen is not on this device yet/)).toBeVisible()
  await tapButton(page, 'OK')
  await openTab(page, 'Checkout')
  await expectOneSoda(page)
  await context.unroute(menu)
  await openTab(page, 'More')
  await expect(page.getByRole('button', { name: 'Customers' })).toBeVisible()

  const customers = /\/customers-\w+\.js$/
  await context.route(customers, (request) => request.fulfill({ status: 404 }))
  await tapButton(page, 'Customers')
  await expect(page.getByRole('heading', { name: 'Something went wrong' })).toBeVisible()
  await context.unroute(customers)
  await tapButton(page, 'Try Again')
  await openTab(page, 'Checkout')
  await expectOneSoda(page)
})
