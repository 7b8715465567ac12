import { expect, type Page, test } from '@playwright/test'

import { type Snippe, startSnippe } from '../test/snippe-gateway'
import { expectHistory, expectReconciled, expectReport, expectStock, exportReport } from './day-end'
import { enterPin, fill, foundBusiness, hire, middayTimeZone, openTab } from './new-business'
import { enterGatewaySettings, OWNER_PIN } from './shop'
import { expectNoSale, openCart, scan, tap, tapButton, tapItem } from './till'

// The day's sales, all Neema's:
//   2 × Soda 1,000 + Bread 2,500          4,500  cash
//   Rice 5 kg 15,000 + Soap 1,800        16,800  M-Pesa
//   Bag 200 + 2 × Rice 1 kg 3,200         6,600  cash, after a phone that did not pay
//   3 × Soda 1,000 + Soap 1,800           4,800  cash, offline
//   Bread 2,500 + Rice 1 kg 3,200         5,700  cash, offline
//   2 × Soap 1,800                        3,600  cash
//                                        42,000

const SODA = '6201100000018'
const BREAD = '6201100000025'
const SOAP = '036000291452'
const RICE_1_KG = '6201100000032'
const RICE_5_KG = '6201100000049'

const variationColumns = (number: number) =>
  ['name', 'price', 'barcode', 'stock_quantity'].map((field) => `variation_${number}_${field}`)

const CATALOG = [
  `item_name,item_category,item_price,item_barcode,item_stock_quantity,item_track_stock (true/false),${variationColumns(1)},${variationColumns(2)}`,
  `Soda,Drinks,1000,${SODA},24`,
  `Bread,Food,2500,${BREAD},3`,
  `Soap,Household,"1,800",${SOAP},0`,
  `Rice,Food,,,,,1 kg,3200,${RICE_1_KG},20,5 kg,15000,${RICE_5_KG},6`,
  'Bag,Household,200,,,false',
  'Candles,Household,ask',
].join('\r\n')

const NEEMA = { name: 'Neema', pin: '2580', role: 'Cashier' } as const

async function adjustStock(page: Page, item: string, reason: string, field: string, quantity: number) {
  await tapItem(page, item)
  await tapButton(page, /^Stock quantity/)
  await tapButton(page, reason)
  await fill(page, field, String(quantity))
  await tapButton(page.getByRole('dialog', { name: reason }), 'Save')
  await tapButton(page.getByRole('dialog', { name: 'Edit Item' }), 'Save')
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

async function charge(page: Page, codes: string[], total: string) {
  await expect(page.getByRole('textbox', { name: 'Search items' })).toBeVisible()
  for (const code of codes) await scan(page, code)
  await openCart(page)
  await tapButton(page, `Charge TZS ${total}`)
}

async function finishSale(page: Page) {
  await expect(page.getByText('Payment Successful')).toBeVisible()
  await tapButton(page, 'New Sale')
  await expect(page.getByText('Payment Successful')).toBeHidden()
  await expectNoSale(page)
}

async function takeCash(page: Page) {
  await tapButton(page, 'Cash')
  await finishSale(page)
}

async function askPhone(page: Page) {
  await tapButton(page, /^Mobile Money/)
  await tapButton(page, /^M-Pesa/)
  await fill(page, 'Mobile Number', '0712345678')
  await tapButton(page, 'Record Payment')
}

// The service worker keeps the build: without it no new screen opens offline.
test.use({ timezoneId: middayTimeZone(), serviceWorkers: 'allow' })

let gateway: Snippe
test.beforeAll(async () => void (gateway = await startSnippe()))
test.afterAll(() => gateway.close())

test("a shop's first day, from sign-up to closing", async ({ page, context }) => {
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))

  const { office } = await test.step('Asha opens her shop', async () => {
    const shop = await foundBusiness(page, 'Harbour Store', 'Retail')
    const { data: profile } = await shop.office.from('profiles').select('id').single().throwOnError()
    await enterGatewaySettings(page, { ...gateway.settings, user_id: profile.id })
    return shop
  })
  const countSales = async () => (await office.from('payments').select('id').throwOnError()).data.length

  await test.step('she imports her catalog, all but the line without a price', async () => {
    await openTab(page, 'Items')
    await tapButton(page, 'Import')
    const chooser = page.waitForEvent('filechooser')
    await tapButton(page, /browse file/)
    await (
      await chooser
    ).setFiles({ name: 'catalog.csv', mimeType: 'text/csv', buffer: Buffer.from(CATALOG) })
    await expect(page.getByLabel('5 Successful')).toBeVisible()
    await expect(page.getByText('item_price is not a number: ask')).toBeVisible()
    await tapButton(page, 'Done')
    await expectStock(page, { Soda: '24 in stock', Bread: '3 in stock', Rice: '26 in stock' })
  })

  await test.step('she counts the shelves', async () => {
    await adjustStock(page, 'Soda', 'Inventory re-count', 'New quantity', 22)
    await adjustStock(page, 'Soap', 'Inventory re-count', 'New quantity', 12)
    await adjustStock(page, 'Bread', 'Damage', 'Remove stock', 1)
    await expectStock(page, { Soda: '22 in stock', Soap: '12 in stock', Bread: '2 in stock' })
  })

  await test.step('she hires Neema, who takes the register', async () => {
    await hire(page, NEEMA)
    await enterPin(page, NEEMA.pin)
    await expect(page.getByRole('heading', { name: 'Neema' })).toBeVisible()
  })

  await test.step('a sale for cash', async () => {
    await charge(page, [SODA, SODA, BREAD], '4,500.00')
    await takeCash(page)
  })

  await test.step('a sale for mobile money', async () => {
    await charge(page, [RICE_5_KG, SOAP], '16,800.00')
    await askPhone(page)
    await expect.poll(() => gateway.asked).toHaveLength(1)
    expect(gateway.asked[0]!.body).toMatchObject({
      details: { amount: 16_800 },
      phone_number: '255712345678',
    })
    gateway.end('completed')
    await finishSale(page)
  })

  await test.step('a payment by phone fails, and the customer pays cash', async () => {
    await tap(page.getByRole('tab', { name: 'Household' }))
    await tapItem(page, 'Bag')
    await charge(page, [RICE_1_KG, RICE_1_KG], '6,600.00')
    await askPhone(page)
    await expect.poll(() => gateway.asked).toHaveLength(2)
    gateway.end('failed')
    await expect(page.getByText('Mobile money payment failed.')).toBeVisible()
    await tapButton(page, 'OK')
    for (const name of [/M-Pesa$/, 'Mobile Money'])
      await tapButton(page.getByRole('dialog', { name }), 'Go back')
    await takeCash(page)
  })

  await test.step('the network goes, and Neema sells on', async () => {
    await expect.poll(countSales).toBe(3)
    await page.waitForFunction(() => navigator.serviceWorker.controller)
    await context.setOffline(true)
    await charge(page, [SODA, SODA, SODA, SOAP], '4,800.00')
    await expect(page.getByText('You are offline. Online payment methods are unavailable.')).toBeVisible()
    await takeCash(page)
    await charge(page, [BREAD, RICE_1_KG], '5,700.00')
    await takeCash(page)

    // That was the last loaf. The register must say so before any money is taken.
    await scan(page, BREAD)
    await expect(page.getByText('Bread is out of stock.')).toBeVisible()
    await expectNoSale(page)

    await expectHistory(page, ['TZS 5,700.00, OFFLINE, Bread, Rice', 'TZS 4,800.00, OFFLINE, Soda, Soap'])
    expect(await countSales()).toBe(3)
  })

  await test.step('the network is back, and the last customer comes', async () => {
    await context.setOffline(false)
    await openTab(page, 'Checkout')
    await charge(page, [SOAP, SOAP], '3,600.00')
    await takeCash(page)
    await expect.poll(countSales).toBe(6)
  })

  await test.step('Asha takes over, and finds each sale once', async () => {
    await tapButton(page, 'Clock Out')
    await enterPin(page, OWNER_PIN)
    await expectHistory(page, [
      'TZS 3,600.00, Soap × 2',
      'TZS 5,700.00, Bread, Rice',
      'TZS 4,800.00, Soda, Soap',
      'TZS 6,600.00, Bag, Rice',
      'TZS 16,800.00, Rice, Soap',
      'TZS 4,500.00, Soda, Bread',
    ])
  })

  await test.step('the report and its file say the same', async () => {
    await expectReport(page, [
      'Net Sales, 42.0K',
      'Sales, 6',
      'Average Sale, 7.0K',
      'Soap, 4, TZS 7,200.00',
      'Neema, 6, TZS 42,000.00',
    ])
    const file = await exportReport(page)
    expect(file).toMatchObject({
      'Sales Summary': expect.arrayContaining(['Gross sales,42000', 'Net sales,42000', 'Sales count,6']),
      // Mobile money is filed under "Others".
      'Sales by Payment Method': ['Cash,25200', 'Others,16800'],
      'Top Categories': ['Food,29600', 'Household,7400', 'Drinks,5000'],
      'Team Member Sales': ['Neema,6,42000'],
    })
    expect(file['Items Sold']!.sort()).toEqual([
      'Bag,1,200',
      'Bread,2,5000',
      'Rice - 5 kg,1,15000',
      'Rice,3,9600',
      'Soap,4,7200',
      'Soda,5,5000',
    ])
  })

  await test.step('the shelves hold what was counted, less what was sold', async () => {
    await expectStock(page, {
      Soda: '17 in stock', // 22 − 2 − 3
      Bread: 'Out of stock', // 2 − 1 − 1
      Soap: '8 in stock', // 12 − 1 − 1 − 2
      Rice: '22 in stock', // 20 − 2 − 1 of 1 kg, 6 − 1 of 5 kg
      Bag: 'Stock not tracked',
    })
    const counted = async () =>
      (await office.from('pos_variations').select().not('barcode', 'is', null).throwOnError()).data
    await expect
      .poll(async () => Object.fromEntries((await counted()).map((row) => [row.barcode, row.stock_quantity])))
      .toEqual({ [SODA]: 17, [BREAD]: 0, [SOAP]: 8, [RICE_1_KG]: 17, [RICE_5_KG]: 5 })
  })

  await test.step('nothing is left to explain', async () => {
    await expectReconciled(page)
    expect(errors).toEqual([])
  })
})
