import { expect, test } from '@playwright/test'

import { itemButton, openShop, signIn } from './shop'

test('where staff work, only a PIN opens the register, also after a minute without a touch or a key', async ({
  page,
}) => {
  await page.goto('/')
  const shop = await openShop(page, 'Harbour Store', { items: { Chai: 1500 }, cashiers: { Neema: '2222' } })
  const { data: location } = await shop.office.from('pos_locations').select('id').single().throwOnError()
  await shop.office
    .from('location_pos_policies')
    .insert({ location_id: location.id, enabled: true, idle_lock_seconds: 60 })
    .throwOnError()
  const pad = page.getByRole('dialog', { name: 'Log in' })
  const enter = async (pin: string) => {
    for (const name of pin) await pad.getByRole('button', { name }).click()
  }

  await signIn(page, shop)
  await enter('9999')
  await expect(pad.getByText('Invalid PIN - Please try again')).toBeVisible()
  await enter('2222')
  await expect(pad).toHaveCount(0)
  await expect(page.getByRole('heading', { name: 'Neema' })).toBeVisible()

  // A scanner types without a touch.
  await page.clock.install()
  await page.getByRole('textbox', { name: 'Search items' }).focus()
  for (const key of 'chai') {
    await page.keyboard.press(key)
    await page.clock.fastForward(50_000)
  }
  await expect(itemButton(page, 'Chai')).toBeVisible()
  await expect(pad).toHaveCount(0)
  await page.clock.fastForward(10_000)
  await expect(pad).toBeVisible()
  await page.keyboard.type('2222')
  await expect(pad).toHaveCount(0)
})
