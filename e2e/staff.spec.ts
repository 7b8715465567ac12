import { expect, test } from '@playwright/test'

import { openFromMenu } from './new-business'
import { itemButton, openShop, OWNER_PIN, signIn } from './shop'
import { tapButton } from './till'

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
    for (const name of pin) await tapButton(pad, name)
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

test('after a quarter of an hour away a half-filled sheet is there again, and hidden until the PIN', async ({
  page,
}) => {
  await page.goto('/')
  const shop = await openShop(page, 'Harbour Grill', {
    businessType: 'Restaurant',
    cashiers: { Neema: '2222' },
  })
  const pad = page.getByRole('dialog', { name: 'Log in' })
  const name = page.getByRole('textbox', { name: 'Group name' })
  const turnScreen = (visibilityState: 'hidden' | 'visible') =>
    page.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, visibilityState)

  await signIn(page, shop)
  await pad.waitFor()
  await page.keyboard.type(OWNER_PIN)
  await openFromMenu(page, 'Modifiers')
  await tapButton(page, 'New Group')
  await name.fill('Sauces')

  await page.clock.install()
  await turnScreen('hidden')
  await page.clock.fastForward(15 * 60_000)
  await turnScreen('visible')
  await pad.waitFor()
  await expect(name).toHaveCount(0)
  await page.keyboard.type(OWNER_PIN)
  await expect(name).toHaveValue('Sauces')
})

test('an owner who has forgotten the passcode sets a new one at the pad, with the password of the account', async ({
  page,
}) => {
  await page.goto('/')
  const shop = await openShop(page, 'Harbour Store', { cashiers: { Neema: '2222' } })
  const pad = page.getByRole('dialog', { name: 'Log in' })
  const sheet = page.getByRole('dialog', { name: 'New owner passcode' })
  const type = (label: string, keys: string) =>
    sheet.getByRole('textbox', { name: label, exact: true }).pressSequentially(keys)

  await signIn(page, shop)
  await tapButton(pad, 'Forgot PIN?')
  // The pad beneath hears the keyboard: the cashier's PIN, typed here, must not open the register.
  await type('Account password', '2222')
  await type('New passcode', '7301')
  await type('Confirm new passcode', '7301')
  await tapButton(sheet, 'Set passcode')
  await expect(sheet.getByText('Incorrect password. Please try again.')).toBeVisible()
  await expect(page.getByRole('img', { name: '0 of 4 digits entered' })).toBeVisible()

  await sheet.getByRole('textbox', { name: 'Account password' }).fill(shop.password)
  await tapButton(sheet, 'Set passcode')
  await expect(pad.getByText('Your new passcode is set. Enter it to go on.')).toBeVisible()
  await page.keyboard.type('7301')
  await expect(pad).toHaveCount(0)
})
