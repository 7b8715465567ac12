import { expect, type Page, test } from '@playwright/test'

import { tap } from './hands'
import { createAccount, enterMailedCode, fill, foundBusiness } from './new-business'
import { listMails, openShop, type Owner, OWNER_PIN, signIn, signOut } from './shop'

const press = (page: Page, name: string) => tap(page.getByRole('button', { name, exact: true }))
const expectRegister = (page: Page) => expect(page.getByRole('tab', { name: 'Checkout' })).toBeVisible()

async function expectOnlyNewPassword(page: Page, owner: Owner, password: string) {
  await expectRegister(page)
  await signOut(page)
  await signIn(page, owner)
  await expect(page.getByText('Incorrect password. Please try again.')).toBeVisible()
  await fill(page, 'Password', password)
  await press(page, 'Sign in')
  await expectRegister(page)
}

test('a new business signs up, completes its profile and reaches the sale screen', async ({ page }) => {
  const { office } = await foundBusiness(page, 'Harbour Grill', 'Restaurant')
  const read = async (table: string, columns: string) =>
    (await office.from(table).select(columns).throwOnError()).data
  expect(await read('profiles', 'business_type, country_id')).toEqual([
    { business_type: 'Restaurant', country_id: 'TZ' },
  ])
  expect(await read('pos_locations', 'is_default')).toEqual([{ is_default: true }])
  expect(await read('team_members', 'pin_code')).toEqual([{ pin_code: OWNER_PIN }])
})

test('a forgotten password is reset by code', async ({ page }) => {
  await page.goto('/')
  const owner = await openShop(page, 'Harbour Store')
  await press(page, 'Sign in')
  await fill(page, 'Email', owner.email)
  await press(page, 'Next')
  await tap(page.getByRole('link', { name: 'Forgot password?' }))
  await press(page, 'Send instructions')
  await enterMailedCode(page, owner.email)

  await fill(page, 'New Password', 'second horse')
  await fill(page, 'Confirm New Password', 'second horse')
  await press(page, 'Set New Password')
  await expectOnlyNewPassword(page, owner, 'second horse')
})

test('a forgotten password is reset by link', async ({ page }) => {
  await page.goto('/')
  const owner = await openShop(page, 'Harbour Store')
  await createAccount(page, owner)
  await press(page, 'Reset Password')
  await press(page, 'Send Reset Link')
  await expect(page.getByText(/^We've sent a password reset link/)).toBeVisible()

  const [mail] = await listMails(page, owner.email)
  await page.goto(mail!.link)
  await fill(page, 'Your password', 'second horse')
  await press(page, 'Send')
  await expectOnlyNewPassword(page, owner, 'second horse')
})
