import { rmSync } from 'node:fs'

import { act, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'

import { offerFile } from '@/services/platform/device/files.node'

import { ExpenseScreen } from './ExpenseScreen'

afterEach(() => act(goOnline))

const scopeOf = (shop: Shop) => ({ profile_id: shop.userId, location_id: shop.locationId })

test('a bill with an attachment is paid in two steps', async () => {
  const shop = await signInToShop()
  await shop.add('pos_vendors', { name: 'Gas Works', ...scopeOf(shop) })
  await renderScreen(<ExpenseScreen />)
  await press('Add bill')
  await press('Vendor, Vendor')
  await press('Gas Works', 'radio')
  await press('Category, Category')
  await press(/Rent/, 'radio')
  await press('Expense type, Expense type')
  await press(/OPEX/, 'radio')
  await fill('Bill amount', '-5')
  await press('Create bill')
  await screen.findByText('Enter an amount above 0')
  await fill('Bill amount', '300,00')
  offerFile('scan.pdf', 'a bill', 'application/pdf')
  await press('Attach file')
  await press('Create bill')
  await screen.findByText('Expense created')
  const [bill] = await shop.read('pos_expenses')
  expect(bill).toMatchObject({
    amount: 300,
    attachment_url: expect.stringMatching(/\/\d{13}-[\da-f-]{36}\.pdf$/),
  })

  await press('Filter All')
  await press('Paid', 'radio')
  await screen.findByText('No bills found')
  await press('Filter Paid')
  await press('All Bills', 'radio')
  await press(/^Gas Works/)
  await press('Record Payment')
  await fill('Payment amount', '100')
  await press('Record payment')
  await screen.findByText('33% paid')
  await press('Mark as paid')
  expect((await answerAlert('Mark as Paid')).message).toMatch(/200\.00$/)
  await screen.findByText('✓ Fully Paid')
  expect(await shop.read('pos_expense_payments')).toHaveLength(2)
})

test('a failed upload leaves the stored document, and offline nothing is offered', async () => {
  const shop = await signInToShop()
  const vendor_id = await shop.add('pos_vendors', { name: 'Gas Works', ...scopeOf(shop) })
  const attachment_url = 'http://localhost/old.pdf'
  await shop.add('pos_expenses', {
    vendor_id,
    amount: 50,
    category: 'rent',
    expense_type: 'opex',
    attachment_url,
    ...scopeOf(shop),
  })
  await renderScreen(<ExpenseScreen />)
  await press(/^Gas Works/)
  await press('Edit bill')
  rmSync(offerFile('new.pdf', 'gone').uri)
  await press('old.pdf')
  await fill('Bill amount', '12,50')
  await press('Save bill')
  expect(await answerAlert()).toMatchObject({ title: 'Upload Failed' })
  await waitFor(async () =>
    expect(await shop.read('pos_expenses')).toMatchObject([{ amount: 12.5, attachment_url }]),
  )

  act(goOffline)
  await screen.findByText("You're offline. Expenses and vendors require internet connection.")
  expect(screen.queryByRole('button', { name: 'Add bill' })).toBeNull()
})
