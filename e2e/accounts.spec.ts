/*
 * Checks in a browser how accounts come and go on one register: refused and repeated sign-ins, the
 * choice between locations, a change of owner with a sale still unsent, and a sign-out that fails.
 * Each test opens its own shops in the backend and then acts through the screen. Where the screen
 * cannot prove the outcome, the owner's office client reads the backend's tables directly.
 */
import { expect, test } from '@playwright/test'

import { itemButton, openShop, OWNER_PIN, signIn, signOut } from './shop'
import { sell, tap, tapButton } from './till'

test('a refused sign-in says why, and the next one can succeed', async ({ page, context }) => {
  await page.goto('/')
  const { email, password } = await openShop(page, 'Harbour Store')
  const enterPassword = async (typed: string) => {
    await page.getByRole('textbox', { name: 'Password' }).fill(typed)
    await tapButton(page, 'Sign in')
  }

  await signIn(page, { email: `not-${email}`, password })
  await expect(page.getByText('There is no account with this email. Please check the address.')).toBeVisible()
  await tapButton(page, 'Go back')
  await page.getByRole('textbox', { name: 'Email' }).fill(email)
  await tapButton(page, 'Next')

  await enterPassword('wrong horse')
  await expect(page.getByText('Incorrect password. Please try again.')).toBeVisible()
  // The backend's own wording must not show beside the register's message.
  await expect(page.getByText('Invalid login credentials')).toHaveCount(0)
  // The right password is typed while offline, so the message can come from nothing but the lost
  // connection. The same password then succeeds, which shows that the form recovers without a
  // reload.
  await context.setOffline(true)
  await enterPassword(password)
  const unreachable = page.getByText('The server cannot be reached. Check your connection and try again.')
  await expect(unreachable).toBeVisible()
  await context.setOffline(false)
  await enterPassword(password)
  await expect(page.getByRole('tab', { name: 'Checkout' })).toBeVisible()
})

test('an owner of two locations chooses one at each sign-in, and at no other start', async ({ page }) => {
  await page.goto('/')
  const shop = await openShop(page, 'Harbour Store', {
    locations: ['Harbour Store', 'Market Stall'],
    items: { Chai: 1500 },
  })
  const choose = async (name: string) => {
    await tap(page.getByRole('radio', { name }))
    await tapButton(page, 'Continue')
  }
  await signIn(page, shop)
  await choose('Market Stall')
  await expect(page.getByText('Market Stall')).toBeVisible()
  await expect(itemButton(page, 'Chai')).toHaveCount(0)
  // A reload is a start without a sign-in: the location must be remembered, with no question asked
  // in between.
  await page.reload()
  await expect(page.getByText('Market Stall')).toBeVisible()

  await signOut(page)
  await signIn(page, shop)
  await choose('Harbour Store')
  await expect(itemButton(page, 'Chai')).toBeVisible()
})

test.describe('with the build stored on the device', () => {
  // The second half of the offline steps needs the app from the device, so this group lets service
  // workers run.
  test.use({ serviceWorkers: 'allow' })

  test('a second owner sees nothing of the first, whose unsent sale arrives once when he is back', async ({
    page,
    context,
  }) => {
    await page.goto('/')
    const harbour = await openShop(page, 'Harbour Store', { items: { Chai: 1500 } })
    const market = await openShop(page, 'Market Stall', { items: { Soap: 900 } })
    // Reads the sales as the first owner's office sees them, whoever is signed in on the register
    // at that time.
    const listSales = async () =>
      (await harbour.office.from('payments').select('amount').throwOnError()).data.map(({ amount }) => amount)

    await signIn(page, harbour)
    await expect(itemButton(page, 'Chai')).toBeVisible()
    // Until a worker controls the page, it cannot answer the page's requests, so going offline has
    // to wait for it.
    await page.waitForFunction(() => navigator.serviceWorker.controller)
    await context.setOffline(true)
    await sell(page, 'Chai')
    await signOut(page)
    await expect(page.getByText('Sign out while offline?')).toBeVisible()
    // The screen beneath may hold a button of the same name, so the last match is taken, which is
    // the one in the question.
    await tap(page.getByRole('button', { name: 'Sign out', exact: true }).last())
    await expect(page.getByText('Sales not sent yet: 1')).toBeVisible()
    await tapButton(page, 'OK')
    await context.setOffline(false)

    await signIn(page, market)
    await expect(itemButton(page, 'Soap')).toBeVisible()
    await expect(page.getByText(/Harbour Store|Chai/)).toHaveCount(0)
    await signOut(page)
    await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
    // Still empty after the second owner came and went: the sale stayed on the device and was not
    // sent in the meantime.
    expect(await listSales()).toEqual([])

    await signIn(page, harbour)
    // Sending happens some time after the sign-in, so the backend is asked repeatedly until the
    // one sale is there.
    await expect.poll(listSales).toEqual([1500])
    // A sign-out sends once more what still seems unsent.
    await signOut(page)
    await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
    // The same list after another sign-out shows that the repeated sending did not create a second
    // payment.
    expect(await listSales()).toEqual([1500])
  })
})

test('a sign-out that the backend refuses leaves a register that works', async ({ page, context }) => {
  await page.goto('/')
  const shop = await openShop(page, 'Harbour Store', { items: { Chai: 1500 }, cashiers: { Neema: '2222' } })
  await signIn(page, shop)
  // This shop has a cashier, and the register asks for a PIN after the owner's sign-in. The pad
  // must be gone before anything else is tapped.
  const pad = page.getByRole('dialog', { name: 'Log in' })
  await expect(pad).toBeVisible()
  await page.keyboard.type(OWNER_PIN)
  await expect(pad).toHaveCount(0)

  const refused = /\/auth\/v1\/logout/
  // The browser answers the request itself with a 500, so the backend never hears of this sign-out
  // and the session stays valid.
  await context.route(refused, (request) => request.fulfill({ status: 500, json: {} }))
  await signOut(page)
  await expect(page.getByText('The server has a problem. Please try again.')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Clock Out' })).toBeVisible()
  await tap(page.getByRole('tab', { name: 'Checkout' }))
  // Selling once more proves that the refused sign-out left a usable session, not just a screen
  // that looks signed in.
  await sell(page, 'Chai')

  // With the route removed, the same sign-out reaches the backend and can succeed.
  await context.unroute(refused)
  await signOut(page)
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
  // A completed sign-out must also have ended the owner's clock session, so no active one may
  // remain.
  const open = await shop.office.from('clock_sessions').select('id').eq('is_active', true).throwOnError()
  expect(open.data).toEqual([])
})
