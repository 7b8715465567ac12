import { expect, test } from '@playwright/test'

import { openStockedShop } from './stocked-shop'
import { openCart, payCash, tapItem } from './till'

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
