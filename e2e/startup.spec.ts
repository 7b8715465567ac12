import { randomUUID } from 'node:crypto'

import { expect, test } from '@playwright/test'

import { createAccount } from './new-business'
import { listMails, openShop, signIn } from './shop'
import { openCart, tapItem } from './till'

const register = { name: 'Checkout' }

test('a register opens again without a backend, on the screen where it was', async ({ page, context }) => {
  await page.goto('/')
  await signIn(page, await openShop(page, 'Harbour Store'))
  await expect(page.getByRole('tab', register)).toBeVisible()
  await page.getByRole('tab', { name: 'More' }).click()
  await expect(page).toHaveURL(/menu$/)

  await context.route(/\/(auth|rest)\/v1\//, (request) => request.abort())
  await page.reload()
  await expect(page.getByRole('tab', { name: 'More', selected: true })).toBeVisible()
})

test('the sale screen waits for at most 1.2 MB of scripts', async ({ page }) => {
  const sizes: Promise<number>[] = []
  page.on('requestfinished', (request) => {
    if (request.url().endsWith('.js')) sizes.push(request.sizes().then((size) => size.responseBodySize))
  })
  await page.goto('/')
  await signIn(page, await openShop(page, 'Harbour Store'))
  await expect(page.getByRole('textbox', { name: 'Search items' })).toBeVisible()
  const total = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
  expect(total).toBeGreaterThan(500_000)
  expect(total).toBeLessThanOrEqual(1_200_000)
})

test('a first start without a backend says why it cannot, and goes on when it can', async ({
  page,
  context,
}) => {
  await page.goto('/')
  const owner = await openShop(page, 'Harbour Store')
  const data = /\/rest\/v1\//
  await context.route(data, (request) => request.abort())
  await signIn(page, owner)
  await expect(
    page.getByText('Unable to reach the server and this device has no offline cache yet'),
  ).toBeVisible()
  // A small phone on its side, below the bars of its browser
  await page.setViewportSize({ width: 640, height: 260 })
  await page.mouse.move(320, 130)
  await page.mouse.wheel(0, 500)
  await expect(page.getByText(/^Check your connection, then retry/)).toBeInViewport({ ratio: 1 })
  await context.unroute(data)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByRole('tab', register)).toBeVisible()
})

test('a second tab says that the register is open in another one, and takes it over with its sale when asked', async ({
  page,
  context,
}) => {
  const elsewhere = { name: 'The register is open in another tab' }
  await page.goto('/')
  await signIn(page, await openShop(page, 'Harbour Store', { items: { Soda: 1000 } }))
  await tapItem(page, 'Soda')
  const second = await context.newPage()
  await second.goto('/')
  await expect(second.getByRole('heading', elsewhere)).toBeVisible()
  await second.getByRole('button', { name: 'Use it here' }).click()
  await openCart(second)
  await expect(second.getByRole('button', { name: 'Charge TZS 1,000.00' })).toBeVisible()
  await expect(page.getByRole('heading', elsewhere)).toBeVisible()

  await second.close()
  await expect(page.getByRole('tab', register)).toBeVisible()
})

test('a first visit over a slow line shows at once that something comes', async ({ page, context }) => {
  let open = () => {}
  const line = new Promise<void>((resolve) => (open = resolve))
  await context.route(/\.js$/, async (request) => {
    await line
    await request.continue()
  })
  await page.goto('/', { waitUntil: 'commit' })
  const sign = page.getByText('Loading the register…')
  await expect(sign).toBeVisible()
  open()
  await expect(page.getByRole('button', { name: 'Sign in', exact: true })).toBeVisible()
  await expect(sign).toHaveCount(0)
})

test('the mailed link of a sign-up opens a second tab, and the first one goes on', async ({
  page,
  context,
}) => {
  const owner = { email: `${randomUUID()}@example.com`, password: 'correct horse' }
  await page.goto('/')
  await createAccount(page, owner)
  await expect(page.getByText('Account Verification')).toBeVisible()
  const [mail] = await listMails(page, owner.email)
  const second = await context.newPage()
  await second.goto(mail!.link)
  await expect(page.getByText('Welcome to Zolva')).toBeVisible()
  await expect(second.getByRole('heading', { name: 'The register is open in another tab' })).toBeVisible()
})
