import { expect, type Page, test } from '@playwright/test'

import {
  expectFigures,
  expectHistory,
  expectReconciled,
  expectReport,
  expectStock,
  exportReport,
} from './day-end'
import { enterPin, fill, foundBusiness, hire, middayTimeZone, openFromMenu, openTab } from './new-business'
import { orderOnline, startLoyaltyProgram } from './outside'
import { OWNER_PIN } from './shop'
import { expectNoSale, tap, tapButton, tapItem } from './till'

// The day by hand. VAT of 18% comes on top of what is rung up; the storefront's total stands as it is.
//
//                                                            net     VAT    paid
//   Neema, counter  Pilau 8,000 + Samosa 2,000               10,000  1,800  11,800  cash
//   Neema, online   3 × Samosa 2,000                          6,000          6,000
//   Juma, table     2 × (Pilau 8,000 + 1,000) + Juice 3,000  21,000  3,780  24,780  cash 10,000, card 14,780
//                                                            37,000  5,580  42,580
//
// Cost of goods: 3 × 3,000 + 4 × 500 + 1,000 = 12,000.

const MENU = [
  { name: 'Pilau', price: '8000', cost: '3000', stock: '20' },
  { name: 'Samosa', price: '2000', cost: '500', stock: '40' },
  { name: 'Juice', price: '3000', cost: '1000', stock: '30' },
]
const neema = { name: 'Neema', pin: '2222', role: 'Cashier' } as const
const juma = { name: 'Juma', pin: '3333', role: 'Cashier' } as const

test.use({ timezoneId: middayTimeZone() })

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
const choose = (page: Page, name: string | RegExp) => tap(page.getByRole('radio', { name, exact: true }))

async function save(page: Page, form: string, label = 'Save') {
  await tapButton(dialog(page, form), label)
  await expect(dialog(page, form)).toHaveCount(0)
}

async function changeOperator(page: Page, pin: string) {
  await tapButton(page, 'Clock Out')
  await enterPin(page, pin)
}

async function pickCustomer(page: Page) {
  await tapButton(page, 'Actions')
  await tapButton(page, 'Add customer')
}

/** This kitchen has no printer. */
async function send(page: Page, form: string, label: string) {
  await tap(page.getByRole('switch', { name: /^Auto-print/ }))
  await save(page, form, label)
  await expectNoSale(page)
}

/** A ticket goes by its customer's name. */
async function openTicket(page: Page, name: string) {
  await openTab(page, 'Tickets')
  await tapButton(page, new RegExp(`^${name}, `))
  return dialog(page, 'Ticket Details')
}

async function expectTable(page: Page, state: string) {
  await openFromMenu(page, 'Tables')
  await expect(button(page, `Window, 4 seats, ${state}`)).toBeVisible()
  await tapButton(page, 'Go back')
}

/** A figure and the title in its row. */
const expectRow = (page: Page, title: string, value: string) =>
  expect(page.getByText(title, { exact: true }).filter({ visible: true }).locator('../..')).toHaveText(
    title + value,
  )

test('a restaurant’s first day, from sign-up to the books', async ({ page }) => {
  const { office } = await test.step('Asha signs up', () =>
    foundBusiness(page, 'Harbour Grill', 'Restaurant'))

  await test.step('she writes the menu, with an extra for the pilau', async () => {
    await openFromMenu(page, 'Modifiers')
    await tapButton(page, 'New Group')
    await fill(page, 'Group name', 'Extras')
    await fill(page, 'Option name', 'Kachumbari')
    await fill(page, 'Option price', '1000')
    await save(page, 'New modifier group', 'Create group')
    await tapButton(page, 'Go back')

    await openTab(page, 'Items')
    for (const [place, { name, price, cost, stock }] of MENU.entries()) {
      await tapButton(page, 'Create')
      if (place === 0) {
        await tapButton(page, 'Create Category')
        await fill(page, 'Category name', 'Kitchen')
        await tapButton(dialog(page, 'Create category'), 'Save')
        await tapButton(page, 'OK')
      } else {
        await tapButton(page, /^Categories, /)
        await choose(page, 'Kitchen')
      }
      await fill(page, 'Item name', name)
      await fill(page, 'Cost', cost)
      await fill(page, 'Price', price)
      await page.getByRole('switch', { name: 'Track stock quantity' }).check()
      await fill(page, 'Stock quantity', stock)
      await save(page, 'Create item')
    }

    await tapButton(page, /^Pilau, 20 in stock/)
    await tapButton(page, 'Add modifier group')
    await tap(page.getByRole('checkbox', { name: /^Extras/ }))
    await tapButton(page, 'Done')
    await save(page, 'Edit Item')
  })

  await test.step('she sets up VAT, a table and the loyalty program', async () => {
    await openTab(page, 'Settings')
    await tapButton(page, /^Sales taxes/)
    await tapButton(page, 'Create')
    await fill(page, 'Tax name', 'VAT')
    await fill(page, 'Percentage (%)', '18')
    await save(page, 'Create tax')
    await tapButton(page, 'Go back')

    await openFromMenu(page, 'Tables')
    await openTab(page, 'Manage')
    await tapButton(page, 'Create floor')
    await fill(page, 'Floor name', 'Terrace')
    await save(page, 'New floor', 'Create floor')
    await tapButton(page, 'Add table to Terrace')
    await fill(page, 'Table name / number', 'Window')
    await save(page, 'New table', 'Create table')
    await tapButton(page, 'Go back')

    await startLoyaltyProgram(office, { pointPer: 1000 })
  })

  await test.step('she hires Neema and Juma, and Neema takes the register', async () => {
    await hire(page, neema)
    await enterPin(page, OWNER_PIN)
    await hire(page, juma)
    await changeOperator(page, neema.pin)
  })

  await test.step('Zawadi buys lunch at the counter and earns her first points', async () => {
    await openTab(page, 'Checkout')
    await tapItem(page, 'Pilau')
    await tapButton(page, 'Add')
    await tapItem(page, 'Samosa')
    await pickCustomer(page)
    await tapButton(page, 'Create your first customer')
    await fill(page, 'First Name', 'Zawadi')
    await fill(page, 'Last Name', 'Komba')
    await fill(page, 'Phone Number', '712345678')
    await save(page, 'New Customer')
    await tapButton(page, 'Charge TZS 11,800.00')
    await tapButton(page, 'Cash')
    await expectRow(page, 'Points earned', '11')
    await tapButton(page, 'Skip')
    await tapButton(page, 'New Sale')
  })

  await test.step('she is back with a friend: the window table orders, then orders again', async () => {
    await tapItem(page, 'Pilau')
    await tap(page.getByRole('checkbox', { name: /^Kachumbari/ }))
    await tapButton(page, 'Increase quantity')
    await tapButton(page, 'Add')
    await pickCustomer(page)
    await tapButton(page, /^Zawadi Komba/)
    await expect(button(page, 'Charge TZS 21,240.00')).toBeVisible()
    await tapButton(page, 'Send')
    await openTab(page, 'Window')
    await send(page, 'New ticket', 'Save')

    await tapButton(await openTicket(page, 'Zawadi Komba'), 'Add Items')
    await tapItem(page, 'Juice')
    await expect(button(page, 'Charge TZS 24,780.00')).toBeVisible()
    await tapButton(page, 'Send')
    await send(page, 'Update ticket', 'Update')
    await expectTable(page, 'Occupied, TZS 24,780.00')
  })

  await test.step('an online order comes in and is booked by itself', async () => {
    await openTab(page, 'Tickets')
    await orderOnline(page, office, { customer: 'Fatma', item: 'Samosa', quantity: 3 })
    await openTab(page, '1 Online Orders')
    await expect(button(page, /^Fatma, .*, Fulfilled$/)).toBeVisible()
    await openTab(page, '1 Open')
  })

  await test.step('Neema’s shift ends: she hands the table over to Juma', async () => {
    await tapButton(page, 'Clock Out')
    await choose(page, 'Juma')
    await tapButton(page, 'Hand over 1 order')
    await enterPin(page, juma.pin)
    const tickets = office.from('tickets_with_team_info').select('assigned_to_name').eq('status', 'active')
    await expect.poll(async () => (await tickets.throwOnError()).data).toEqual([{ assigned_to_name: 'Juma' }])
  })

  await test.step('the table pays, part in cash and the rest by card', async () => {
    const ticket = await openTicket(page, 'Zawadi Komba')
    await expect(ticket).toContainText(/2xPilau.*Kachumbari.*18,000\.00.*1xJuice.*3,000\.00/)
    await expect(ticket).toContainText('Total AmountTZS 24,780.00')
    await tapButton(ticket, 'Complete Ticket')
    await tapButton(page, 'Split amount')
    await fill(page, 'Payment amount', '10000')
    await tapButton(page, 'Continue')
    await tapButton(page, 'Cash')
    await expect(page.getByText('Payment Successful')).toBeVisible()
    await tapButton(page, 'Continue')
    await tapButton(page, 'Card')
    await tapButton(page, /^CRDB/)
    await expect(page.getByRole('status')).toContainText(/Payment Successful.*14,780\.00/)
    await tapButton(page, 'New Sale')

    await openTab(page, 'Tickets')
    await expect(page.getByText('No open tickets')).toBeVisible()
    await expectTable(page, 'Available')
  })

  await test.step('Asha enters the gas bill and pays part of it', async () => {
    await changeOperator(page, OWNER_PIN)
    await openFromMenu(page, 'Expense')
    await openTab(page, 'Vendors')
    await tapButton(page, 'Add vendor')
    await fill(page, 'Vendor name', 'Mwenge Gas')
    await tapButton(page, 'Save vendor')
    await expect(button(page, 'Mwenge Gas')).toBeVisible()

    await openTab(page, 'Bills')
    await tapButton(page, 'Add bill')
    await tapButton(page, /^Vendor, /)
    await choose(page, 'Mwenge Gas')
    await fill(page, 'Bill amount', '15,000')
    await tapButton(page, /^Category, /)
    await page.getByRole('dialog').getByRole('textbox').fill('util')
    await choose(page, 'Utilities')
    await tapButton(page, /^Expense type, /)
    await choose(page, /^Operational/)
    await tapButton(page, 'Create bill')
    await tapButton(page, /^Mwenge Gas, /)
    await tapButton(page, 'Record Payment')
    await fill(page, 'Payment amount', '6000')
    await save(page, 'Record payment', 'Record payment')
    await expect(page.getByText('Amount Remaining').locator('..')).toContainText('TZS 9,000.00')
  })

  await test.step('the history has the three sales', () =>
    expectHistory(page, [
      'TZS 24,780.00, Pilau, Juice',
      'TZS 6,000.00, Samosa × 3',
      'TZS 11,800.00, Pilau, Samosa',
    ]))

  await test.step('the report and its file add up', async () => {
    await expectReport(page, [
      'Net Sales, 37.0K',
      'Sales, 3',
      'COGS, TZS 12,000.00',
      'Pilau, 3, TZS 26,000.00',
      'Samosa, 4, TZS 8,000.00',
      'Juice, 1, TZS 3,000.00',
      'Zawadi Komba, TZS 36,580.00',
      'Juma, 1, TZS 24,780.00',
      'Neema, 2, TZS 17,800.00',
    ])
    expect(await exportReport(page)).toMatchObject({
      'Sales Summary': [
        'Gross sales,37000',
        'Net sales,37000',
        'Discounts,0',
        'Taxes,5580',
        'COGS,12000',
        'Complimentary,0',
        'Sales count,3',
        'Average sale,12333.33',
      ],
      'Sales by Payment Method': ['Cash,21800', 'CRDB,14780', 'online,6000'],
      'Items Sold': ['Samosa,4,8000', 'Pilau,3,26000', 'Juice,1,3000'],
      'Top Categories': ['Kitchen,37000'],
      'Top Customers': ['Zawadi Komba,36580'],
      'Team Member Sales': ['Juma,1,24780', 'Neema,2,17800'],
    })

    await openTab(page, 'Expenses')
    await expectFigures(page, ['⚡ Utilities, 1, TZS 15,000.00'])
    expect(await exportReport(page)).toMatchObject({
      'Expense Summary': expect.arrayContaining(['Total expenses,15000', 'Paid,6000', 'Unpaid,9000']),
      'Expenses by Category': ['Utilities,15000,1'],
    })
  })

  await test.step('Zawadi’s card shows both visits', async () => {
    await openTab(page, 'Customers')
    await tapButton(page, /^Zawadi Komba/)
    await expectRow(page, 'Visits', '2')
    await expectRow(page, 'Total Spent', 'TZS 36,580.00')
    // A split payment earns no points.
    await expectRow(page, 'Points', '11')
  })

  await test.step('stock is down by what was rung up, and nothing is left to explain', async () => {
    // An online order moves no stock: only the counter's samosa counts.
    await expectStock(page, { Pilau: '17 in stock', Samosa: '39 in stock', Juice: '29 in stock' })
    await expectReconciled(page)
  })
})
