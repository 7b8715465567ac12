import { randomUUID } from 'node:crypto'

import { expect, type Page, test } from '@playwright/test'

import { connect, listMails, openShop, type Owner, signIn, signOut } from './shop'

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const fill = (page: Page, name: string, text: string) =>
  page.getByRole('textbox', { name, exact: true }).fill(text)
const expectRegister = (page: Page) => expect(page.getByRole('tab', { name: 'Checkout' })).toBeVisible()

async function createAccount(page: Page, { email, password }: Owner) {
  await press(page, 'Create account')
  await fill(page, 'Email', email)
  await fill(page, 'Password', password)
  await page.getByRole('checkbox', { name: /^I agree/ }).click()
  await press(page, 'Create account')
}

async function enterMailedCode(page: Page, email: string) {
  await page.getByRole('textbox', { name: 'Digit 1' }).click()
  const [mail] = await listMails(page, email)
  await page.keyboard.type(mail!.code)
  await press(page, 'Validate')
}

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
  const owner = { email: `${randomUUID()}@example.com`, password: 'correct horse' }
  await page.goto('/')
  await createAccount(page, owner)
  await enterMailedCode(page, owner.email)

  await expect(page.getByText('Welcome to Zolva')).toBeVisible()
  await press(page, 'Continue')
  await fill(page, 'Full Name', 'Asha Mrisho')
  await expect(page.getByText('Tanzania, United Republic of')).toBeVisible()
  await fill(page, 'Mobile Number', '0754210336')
  await press(page, 'Continue')
  await page.getByRole('radio', { name: /^Restaurant/ }).click()
  await fill(page, 'Business name', 'Harbour Grill')
  await press(page, 'Continue')
  await page.getByRole('radio', { name: /^Mobile location/ }).click()
  await press(page, 'Continue')
  await fill(page, 'Owner passcode', '5831')
  await fill(page, 'Confirm owner passcode', '5831')
  await press(page, 'Start using Zolva')

  await expectRegister(page)
  const office = await connect(page)
  await office.auth.signInWithPassword(owner)
  const read = async (table: string, columns: string) =>
    (await office.from(table).select(columns).throwOnError()).data
  expect(await read('profiles', 'business_type, country_id')).toEqual([
    { business_type: 'Restaurant', country_id: 'TZ' },
  ])
  expect(await read('pos_locations', 'is_default')).toEqual([{ is_default: true }])
  expect(await read('team_members', 'pin_code')).toEqual([{ pin_code: '5831' }])
})

test('a forgotten password is reset by code', async ({ page }) => {
  await page.goto('/')
  const owner = await openShop(page, 'Harbour Store')
  await press(page, 'Sign in')
  await fill(page, 'Email', owner.email)
  await press(page, 'Next')
  await page.getByRole('link', { name: 'Forgot password?' }).click()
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
