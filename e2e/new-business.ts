import { randomUUID } from 'node:crypto'

import { expect, type Page } from '@playwright/test'

import { connect, listMails, type Owner, OWNER_PIN, type Shop } from './shop'
import { tap, tapButton } from './till'

// What an owner does on the first day, through the screens alone.

/** A time zone in which it is now between 12:00 and 13:00: no day ends while a test runs. */
export function middayTimeZone(): string {
  const hoursBehind = new Date().getUTCHours() - 12
  return `Etc/GMT${hoursBehind < 0 ? '' : '+'}${hoursBehind}`
}

export const fill = (page: Page, name: string, text: string) =>
  page.getByRole('textbox', { name, exact: true }).fill(text)

export const openTab = (page: Page, name: string) => tap(page.getByRole('tab', { name, exact: true }))

/** By its tile under "More". */
export async function openFromMenu(page: Page, tile: string): Promise<void> {
  await openTab(page, 'More')
  await tapButton(page, tile)
}

export async function createAccount(page: Page, { email, password }: Owner): Promise<void> {
  await tapButton(page, 'Create account')
  await fill(page, 'Email', email)
  await fill(page, 'Password', password)
  await tap(page.getByRole('checkbox', { name: /^I agree/ }))
  await tapButton(page, 'Create account')
}

export async function enterMailedCode(page: Page, email: string): Promise<void> {
  await tap(page.getByRole('textbox', { name: 'Digit 1' }))
  const [mail] = await listMails(page, email)
  await page.keyboard.type(mail!.code)
  await tapButton(page, 'Validate')
}

/** From the first screen to the sale screen. The owner is Asha Mrisho, in Tanzania, with `OWNER_PIN`. */
export async function foundBusiness(page: Page, name: string, type: 'Retail' | 'Restaurant'): Promise<Shop> {
  const owner = { email: `${randomUUID()}@example.com`, password: 'correct horse' }
  await page.goto('/')
  await createAccount(page, owner)
  await enterMailedCode(page, owner.email)

  await expect(page.getByText('Welcome to Zolva')).toBeVisible()
  await tapButton(page, 'Continue')
  await fill(page, 'Full Name', 'Asha Mrisho')
  await expect(page.getByText('Tanzania, United Republic of')).toBeVisible()
  await fill(page, 'Mobile Number', '0754210336')
  await tapButton(page, 'Continue')
  await tap(page.getByRole('radio', { name: new RegExp(`^${type}`) }))
  await fill(page, 'Business name', name)
  await tapButton(page, 'Continue')
  await tap(page.getByRole('radio', { name: /^Mobile location/ }))
  await tapButton(page, 'Continue')
  await fill(page, 'Owner passcode', OWNER_PIN)
  await fill(page, 'Confirm owner passcode', OWNER_PIN)
  await tapButton(page, 'Start using Zolva')
  await expect(page.getByRole('tab', { name: 'Checkout' })).toBeVisible()

  const office = await connect(page)
  const { error } = await office.auth.signInWithPassword(owner)
  if (error) throw error
  return { ...owner, office }
}

interface Hired {
  name: string
  pin: string
  role: 'Manager' | 'Cashier' | 'Sales Associate'
}

/** Ends on the team's screen. The first member puts the PIN pad in front of it. */
export async function hire(page: Page, { name, pin, role }: Hired): Promise<void> {
  await openFromMenu(page, 'Teams')
  await tapButton(page, 'Add Member')
  await fill(page, 'Preferred name', name)
  await expect(page.getByRole('textbox', { name: 'Personal PIN' })).toHaveValue(/^\d{4}$/)
  await fill(page, 'Personal PIN', pin)
  await tapButton(page, /^Permission set, /)
  await tap(page.getByRole('radio', { name: role, exact: true }))
  await tapButton(page, 'Create team member')
  await expect(page.getByText('Team member created successfully.')).toBeVisible()
  await tapButton(page, 'OK')
}

/** At the pad, which is open or about to open. */
export async function enterPin(page: Page, pin: string): Promise<void> {
  const pad = page.getByRole('dialog', { name: 'Log in' })
  for (const digit of pin) await tapButton(pad, digit)
  await expect(pad).toHaveCount(0)
}
