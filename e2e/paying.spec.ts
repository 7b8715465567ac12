import { expect, test, type Page } from '@playwright/test'

import { startSnippe } from '../test/snippe-gateway'
import { startKenyanPhone } from './kenyan-phone'
import { enterGatewaySettings, itemButton } from './shop'
import { openStockedShop } from './stocked-shop'
import { expectNoSale, openCart, openTickets, tap, tapButton, tapItem } from './till'

const soda = { name: 'Soda', price: 3000, stock: 10 }

async function charge(page: Page) {
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, /^Charge /)
}

async function payWith(page: Page, rows: (string | RegExp)[], next = 'New Sale') {
  for (const row of rows) await tapButton(page, row)
  await expect(page.getByText('Payment Successful')).toBeVisible()
  await tapButton(page, next)
}

async function askPhone(page: Page) {
  await tapButton(page, /^Mobile Money/)
  await tapButton(page, /^M-Pesa/)
  await page.getByRole('textbox', { name: 'Mobile Number' }).fill('0712345678')
  await tapButton(page, 'Record Payment')
}

/** The phone may still pay. */
async function leavePhone(page: Page) {
  await expect(page.getByText(/^The phone was asked at/)).toBeVisible()
  for (const button of ['Go back', 'Go back', 'Close']) await tapButton(page, button)
}

const kinds = [
  { rows: ['Cash'], api_source: 'TERMINAL', payment_method: 'cash' },
  { rows: ['Lipa Namba', /^Voda Lipa/], api_source: 'LIPA_NAMBA', payment_method: 'Voda Lipa' },
  { rows: ['Card', /^CRDB/], api_source: 'CARD_PAYMENT', payment_method: 'CRDB' },
  { rows: ['Delivery', /^Piki/], api_source: 'DELIVERY_SERVICE', payment_method: 'Piki' },
  { rows: ['Complimentary'], api_source: 'COMPLIMENTARY', payment_method: 'complimentary' },
  { rows: ['More', 'Cheque'], api_source: 'CHEQUE', payment_method: 'cheque' },
  { rows: ['More', 'Gift Card'], api_source: 'GIFT_CERTIFICATE', payment_method: 'Gift or Certificate' },
  { rows: ['More', 'Other'], api_source: 'OTHER', payment_method: 'others' },
]

test('one sale by each kind that is recorded by hand', async ({ page }) => {
  const { read, openRegister, stockOf } = await openStockedShop(page, [soda])
  await openRegister()
  for (const { rows } of kinds) {
    await charge(page)
    await payWith(page, rows)
  }
  await expect
    .poll(() => read('payments', 'amount,api_source,payment_method'))
    .toEqual(kinds.map(({ api_source, payment_method }) => ({ amount: 3000, api_source, payment_method })))
  await expect.poll(() => stockOf('Soda')).toMatchObject({ left: 2 })
})

test('three guests share a table: one sale with a discount, paid in three ways, and a paper for each', async ({
  page,
}) => {
  const pilau = { name: 'Pilau', price: 12_000, stock: 10 }
  const { add, read, location_id, openRegister, stockOf } = await openStockedShop(
    page,
    [soda, pilau],
    'Restaurant',
  )
  await add('pos_taxes', { name: 'VAT', rate: 18, collection_method: 'inclusive', location_id })
  await openRegister()
  await tapItem(page, 'Pilau')
  await tapItem(page, 'Soda')
  await openCart(page)
  await tapButton(page, 'Add discount')
  await tap(page.getByRole('tab', { name: 'MANUAL' }))
  await page.getByRole('textbox', { name: 'Discount amount' }).fill('3000')
  await tapButton(page, 'APPLY')
  await tapButton(page, 'Charge TZS 12,000.00')
  await tapButton(page, 'Split amount')
  await tapButton(page, '3')

  const paper = page.frameLocator('iframe').locator('body')
  async function payPart(rows: (string | RegExp)[], told: RegExp, next: string) {
    for (const row of rows) await tapButton(page, row)
    await expect(page.getByText('Payment Successful')).toBeVisible()
    await tapButton(page, 'Print Receipt')
    await expect(paper).toContainText(told)
    await expect(paper).toContainText(/Pilau.*12,000\.00.*Soda.*3,000\.00.*DISCOUNT:-TZS\s3,000\.00/s)
    await expect(paper).toContainText(/TOTAL:TZS\s12,000\.00.*SPLIT-/s)
    await tapButton(page, next)
  }
  await payPart(['Cash'], /Paid now \(Cash\):TZS\s4,000\.00\s*Still due:TZS\s8,000\.00/, 'Continue')
  await payPart(
    ['Card', /^NMB/],
    /Cash:TZS\s4,000\.00\s*Paid now \(NMB\):TZS\s4,000\.00\s*Still due:TZS\s4,000\.00/,
    'Continue',
  )
  await expect(page.getByText('Final part')).toBeVisible()
  await payPart(
    ['Lipa Namba', /^Tigo Lipa/],
    /Cash:TZS\s4,000\.00\s*NMB:TZS\s4,000\.00\s*Tigo Lipa:TZS\s4,000\.00/,
    'New Sale',
  )
  await expectNoSale(page)

  const parts = ['cash', 'NMB', 'Tigo Lipa'].map((payment_method) => ({ amount: 4000, payment_method }))
  await expect
    .poll(() => read('payments', 'amount,api_source,payment_parts(amount,payment_method)'))
    .toEqual([{ amount: 12_000, api_source: 'SPLIT', payment_parts: expect.arrayContaining(parts) }])
  await expect.poll(() => stockOf('Soda')).toEqual({ left: 9, sold: [1] })
})

test('a payment by phone is one sale, also when the page is killed while it waits', async ({ page }) => {
  const { read, openRegister, stockOf } = await openStockedShop(page, [soda])
  const gateway = await startSnippe()
  const [owner] = await read('pos_locations', 'user_id')
  await enterGatewaySettings(page, { ...gateway.settings, ...(owner as object) })
  await openRegister()
  async function payByPhone(count: number) {
    await charge(page)
    await askPhone(page)
    // The register asks the gateway what has become of the payment.
    await expect.poll(() => gateway.requests.some(({ path }) => path.endsWith(`-${count}`))).toBe(true)
  }

  await payByPhone(1)
  gateway.end('completed')
  await expect(page.getByText('Payment Successful')).toBeVisible()
  await tapButton(page, 'New Sale')

  await payByPhone(2)
  await page.reload()
  await expect(itemButton(page, 'Soda')).toBeVisible()
  gateway.end('completed')
  await expect(page.getByText(/The sale is recorded/)).toBeVisible()

  expect(gateway.asked).toHaveLength(2)
  await expect
    .poll(() => read('payments', 'response_desc'))
    .toEqual(gateway.asked.map(({ reference }) => ({ response_desc: `Snippe mobile payment ${reference}` })))
  await expect.poll(() => stockOf('Soda')).toEqual({ left: 8, sold: [1, 1] })
  await gateway.close()
})

test('while a customer looks for the PIN, the next one pays: two sales, each with its own goods', async ({
  page,
}) => {
  const pilau = { name: 'Pilau', price: 12_000, stock: 10 }
  const { read, openRegister } = await openStockedShop(page, [soda, pilau])
  const gateway = await startSnippe()
  const [owner] = await read('pos_locations', 'user_id')
  await enterGatewaySettings(page, { ...gateway.settings, ...(owner as object) })
  await openRegister()
  await charge(page)
  await askPhone(page)
  await leavePhone(page)

  await tapItem(page, 'Pilau')
  await openCart(page)
  await tapButton(page, 'Charge TZS 15,000.00')
  await expect(page.getByText(/3,000\.00 by M-Pesa.*\(1 × Pilau\)/)).toBeVisible()
  await tapButton(page, 'Next customer')
  await payWith(page, ['Cash'])
  await expectNoSale(page)
  gateway.end('completed')
  await expect(page.getByText(/The sale is recorded/)).toBeVisible()
  await expect
    .poll(() => read('payments', 'amount,payment_items(total_price)'))
    .toEqual([12_000, 3000].map((amount) => ({ amount, payment_items: [{ total_price: amount }] })))
  await gateway.close()
})

test('two tables pay in three parts each, by phone and cash, with a walk-in customer in between', async ({
  page,
}) => {
  const { add, read, location_id, openRegister } = await openStockedShop(page, [soda], 'Restaurant')
  for (const name of ['Juma', 'Ali']) await add('pos_tables', { name, location_id })
  const gateway = await startSnippe()
  const [owner] = await read('pos_locations', 'user_id')
  await enterGatewaySettings(page, { ...gateway.settings, ...(owner as object) })
  await openRegister()
  const tapTab = (name: string) => tap(page.getByRole('tab', { name, exact: true }))
  async function completeTicket(table: string) {
    await openTickets(page)
    await tapButton(page, new RegExp(`^${table}, `))
    await tapButton(page.getByRole('dialog', { name: 'Ticket Details' }), 'Complete Ticket')
  }
  async function hearPhone(table: string, question: number, due: string) {
    gateway.asked[question]!.status = 'completed'
    // Another customer may be at the counter, and only the title is read.
    await expect(page.getByText(`${table}: Payment Successful`)).toBeVisible()
    await expect(
      page.getByText(new RegExp(`1,000.00 by M-Pesa.*"${table}".*${due} is still due`)),
    ).toBeVisible()
    await tapButton(page, 'OK')
  }

  for (const table of ['Juma', 'Ali']) {
    await tapItem(page, 'Soda')
    await openCart(page)
    await tapButton(page, 'Send')
    await tapTab(table)
    await tap(page.getByRole('switch', { name: /^Auto-print/ }))
    await tapButton(page, 'Save')
  }
  await completeTicket('Juma')
  await tapButton(page, 'Split amount')
  await tapButton(page, '3')
  await askPhone(page)
  await leavePhone(page)
  expect(gateway.asked).toHaveLength(1)
  await completeTicket('Ali')
  await payWith(page, ['Split amount', '3', 'Cash'], 'Continue')
  await askPhone(page)
  await leavePhone(page)
  expect(gateway.asked).toHaveLength(2)
  await tapTab('Checkout')
  // The ticket is still in the cart.
  await openCart(page)
  await tapButton(page, 'Actions')
  await tapButton(page, 'Clear the cart')
  await charge(page)
  await payWith(page, ['Cash'])

  await hearPhone('Juma', 0, '2,000.00')
  await hearPhone('Ali', 1, '1,000.00')
  await completeTicket('Ali')
  await expect(page.getByText('Final part')).toBeVisible()
  await payWith(page, ['Cash'])
  await completeTicket('Juma')
  await payWith(page, ['Cash'], 'Continue')
  await payWith(page, ['Cash'])
  await expect
    .poll(() => read('payments', 'amount,api_source'))
    .toEqual(['TERMINAL', 'SPLIT', 'SPLIT'].map((api_source) => ({ amount: 3000, api_source })))
  await expect.poll(() => read('saved_orders', 'status')).toEqual(Array(2).fill({ status: 'completed' }))
  await gateway.close()
})

test('a Kenyan customer refuses, is asked on the other network, and pays after the register was killed', async ({
  page,
}) => {
  const phone = await startKenyanPhone(page)
  const { office, read, openRegister, stockOf } = await openStockedShop(page, [soda])
  await office.from('profiles').update({ country_id: 'KE' }).eq('country_id', 'TZ').throwOnError()
  await openRegister()
  await charge(page)
  await tapButton(page, /^Mobile Money/)
  await page.getByRole('textbox', { name: 'Phone Number' }).fill('0712345678')
  await tapButton(page, 'Initiate Payment')
  await expect(page.getByText(/^Please check your phone \(254712345678\)/)).toBeVisible()
  await expect.poll(() => phone.asked).toMatchObject([{ ServiceId: 8, Amount: 3000 }])
  phone.answer('1032', 'Request cancelled by user')
  await expect(page.getByText('Request cancelled by user')).toBeVisible()
  await tapButton(page, 'OK')

  await tap(page.getByRole('tab', { name: 'M-Pesa Kenya' }))
  await tapButton(page, 'Initiate Payment')
  await expect.poll(() => phone.asked).toMatchObject([{}, { ServiceId: 10, Amount: 3000 }])
  await page.reload()
  phone.answer('0')
  await expect(page.getByText(/The sale is recorded/)).toBeVisible()
  await expect
    .poll(() => read('payments', 'amount,payment_method,payment_status'))
    .toEqual([{ amount: 3000, payment_method: 'M-Pesa Kenya', payment_status: 'completed' }])
  await expect.poll(() => stockOf('Soda')).toEqual({ left: 9, sold: [1] })
})

test('a type that is switched off is not offered, after a restart too', async ({ page }) => {
  const { openRegister } = await openStockedShop(page, [soda])
  await openRegister()
  await expect(itemButton(page, 'Soda')).toBeVisible()
  await page.goto('/payment-settings')
  await page.getByRole('switch', { name: 'Complimentary' }).click()
  await expect(page.getByRole('switch', { name: 'Complimentary' })).toHaveCount(2)
  await page.goto('/')
  await charge(page)
  await expect(page.getByRole('button', { name: 'Delivery' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Complimentary' })).toHaveCount(0)
})
