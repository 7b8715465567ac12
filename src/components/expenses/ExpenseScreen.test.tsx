/*
 * Drives the expense screen by its visible labels and checks the outcome twice: in the text on
 * screen and in the rows of the shop's tables. A test can also write to those tables directly,
 * which plays a colleague who changes a bill while it is open here. Such a write stays unseen by
 * the screen until its next read, so the place of `readAgain` in a test decides what the screen
 * knows at the moment of a press. Other helpers hold back, refuse or lose answers, or cut the
 * network, always after the steps that still need them.
 */
import { rmSync } from 'node:fs'

import { notifyManager } from '@tanstack/react-query'
import { act, screen, waitFor } from '@testing-library/react-native'

import { holdReads } from '@test/late-answers'
import { loseAnswers } from '@test/lost-answers'
import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { refuseReads } from '@test/refused-reads'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'

import { expenseKeys } from '@/hooks/queries/useExpenses'
import { expenseService } from '@/services/domain/expense-service'
import { offerFile } from '@/services/platform/device/files.node'
import { queryClient } from '@/services/platform/query-client'
import { useExpenseStore } from '@/store/useExpenseStore'

import { ExpenseScreen } from './ExpenseScreen'

// One test ends while offline, and a failing one may stop before its own `goOnline`, so the
// network is restored here for the next test.
afterEach(() => act(goOnline))

/**
 * Vendors and bills carry the same two owner columns, so both kinds of row take them from here.
 */
const scopeOf = (shop: Shop) => ({ profile_id: shop.userId, location_id: shop.locationId })

/**
 * The vendor is added first because the bill refers to its id. `bill` is spread last, so a test
 * can replace any default or add a column such as `due_date`. The `id` returned is that of the
 * bill, not of the vendor.
 */
async function shopWithBill(bill = {}) {
  const shop = await signInToShop()
  const vendor_id = await shop.add('pos_vendors', { name: 'Gas Works', ...scopeOf(shop) })
  const row = { vendor_id, amount: 300, category: 'rent', expense_type: 'opex', ...scopeOf(shop), ...bill }
  return { ...shop, id: await shop.add('pos_expenses', row) }
}

/** The screen hears of the answer a moment after the cache. Until then its payment buttons are off. */
const readAgain = () =>
  act(async () => {
    // Resolves once the lists in use have been fetched again, so the cache is up to date here
    // while the components may not be.
    await queryClient.invalidateQueries({ queryKey: expenseKeys.all })
    // The callback queues behind the notifications already scheduled, so the promise settles after
    // the screen has had them.
    await new Promise<void>((told) => notifyManager.schedule(told))
  })

/**
 * Needs an open bill form and a vendor named Gas Works. A field with nothing chosen repeats its
 * label in its name, hence "Vendor, Vendor". The amount is left to the caller.
 */
async function chooseVendorAndKinds() {
  await press('Vendor, Vendor')
  await press('Gas Works', 'radio')
  await press('Category, Category')
  await press(/Rent/, 'radio')
  await press('Expense type, Expense type')
  await press(/OPEX/, 'radio')
}

test('over a slow line, a new bill and a new vendor are listed before the lists are read again', async () => {
  const shop = await signInToShop()
  await shop.add('pos_vendors', { name: 'Gas Works', ...scopeOf(shop) })
  await renderScreen(<ExpenseScreen />)
  await screen.findByText('No bills found')
  await press('Add bill')
  await chooseVendorAndKinds()
  await fill('Bill amount', '300')
  // From here on no read is answered, so the bill and the vendor can only get into the lists
  // through the answers to their own creation. Held any earlier, the form would lack the vendor to
  // choose.
  const release = holdReads()
  await press('Create bill')
  await screen.findByRole('button', { name: /^Gas Works, .*300/ })

  await press('Vendors', 'tab')
  await press('Add vendor')
  await fill('Vendor name', 'Bakhresa')
  await press('Save vendor')
  await screen.findByRole('button', { name: /^Bakhresa/ })
  // Lets the waiting reads finish within the test, inside `act` because their answers update the
  // screen.
  act(release)
})

test('a bill with an attachment is paid in two steps', async () => {
  const shop = await signInToShop()
  await shop.add('pos_vendors', { name: 'Gas Works', ...scopeOf(shop) })
  await renderScreen(<ExpenseScreen />)
  await press('Add bill')
  await chooseVendorAndKinds()
  // A refused amount leaves the form open with its other choices, so only this field is filled
  // again below.
  await fill('Bill amount', '-5')
  await press('Create bill')
  await screen.findByText('The amount cannot be negative')
  // A comma counts as the decimal sign: "300,00" is stored as 300.
  await fill('Bill amount', '300,00')
  // The file has to be on offer before the press that picks it.
  offerFile('scan.pdf', 'a bill', 'application/pdf')
  await press('Attach file')
  await press('Create bill')
  await screen.findByText('Expense created')
  const [bill] = await shop.read('pos_expenses')
  // The stored name is a generated one, so nothing of "scan.pdf" but its ending is left in it.
  expect(bill).toMatchObject({
    amount: 300,
    attachment_url: expect.stringMatching(/\/\d{13}-[\da-f-]{36}\.pdf$/),
  })

  // The filter button carries the current choice in its name, which is why it is "Filter Paid" on
  // the way back. The new bill has no payment yet, so the Paid list is empty.
  await press('Filter All')
  await press('Paid', 'radio')
  await screen.findByText('No bills found')
  await press('Filter Paid')
  await press('All Bills', 'radio')
  await press(/^Gas Works/)
  await press('Record Payment')
  // 100 of 300 is shown as 33%, and "Mark as paid" then offers the remaining 200.00. Together they
  // make the two payment rows expected at the end.
  await fill('Payment amount', '100')
  await press('Record payment')
  await screen.findByText('33% paid')
  await press('Mark as paid')
  expect((await answerAlert('Mark as Paid')).message).toMatch(/200\.00$/)
  await screen.findByText('✓ Fully Paid')
  expect(await shop.read('pos_expense_payments')).toHaveLength(2)
})

test('a failed upload leaves the stored document, and offline nothing is offered', async () => {
  const attachment_url = 'http://localhost/old.pdf'
  const shop = await shopWithBill({ attachment_url })
  await renderScreen(<ExpenseScreen />)
  await press(/^Gas Works/)
  await press('Edit bill')
  // The file is deleted right after it is offered: it can still be picked, but its content can't
  // be read when the bill is saved.
  rmSync(offerFile('new.pdf', 'gone').uri)
  // The attachment button is named after the stored document.
  await press('old.pdf')
  await fill('Bill amount', '12,50')
  await press('Save bill')
  expect(await answerAlert()).toMatchObject({ title: 'Upload Failed' })
  // The alert concerns the upload alone. The amount is saved all the same, "12,50" as 12.5, and
  // the old address stays. Saving goes on after the alert, so the row is polled.
  await waitFor(async () =>
    expect(await shop.read('pos_expenses')).toMatchObject([{ amount: 12.5, attachment_url }]),
  )

  act(goOffline)
  await screen.findByText("You're offline. Expenses and vendors require internet connection.")
  expect(screen.queryByRole('button', { name: 'Add bill' })).toBeNull()
})

test('a document that a colleague attaches while the bill is edited here stays', async () => {
  const shop = await shopWithBill()
  await renderScreen(<ExpenseScreen />)
  await press(/^Gas Works/)
  await press('Edit bill')
  const attachment_url = 'http://localhost/receipt.pdf'
  // Written after the form was opened, so the form started from a bill without an attachment.
  await shop.client.from('pos_expenses').update({ attachment_url }).eq('id', shop.id).throwOnError()
  // Brings the colleague's document to the screen while the form is open. Saving a changed amount
  // must not write the earlier empty attachment back over it.
  await readAgain()
  await fill('Bill amount', '12,50')
  await press('Save bill')
  await screen.findByText('Expense updated')
  expect(await shop.read('pos_expenses')).toMatchObject([{ amount: 12.5, attachment_url }])
})

test.each([
  ['Edit bill', 'Bill amount'],
  ['Record Payment', 'Payment amount'],
])('a form outlasts that its bill leaves the list: "%s"', async (button, field) => {
  const shop = await shopWithBill()
  await renderScreen(<ExpenseScreen />)
  // Under the Outstanding filter a fully paid bill drops out of the list, which the payment of 300
  // for a bill of 300 brings about below.
  await press('Filter All')
  await press('Outstanding', 'radio')
  await press(/^Gas Works/)
  await press(button)
  await fill(field, '120')
  await shop.add('pos_expense_payments', { expense_id: shop.id, amount: 300, profile_id: shop.userId })
  await readAgain()
  // Proves that the bill has really left the list before the form is checked. Without this the
  // last line could pass too early.
  await waitFor(() => expect(useExpenseStore.getState().expenses).toEqual([]))
  expect((await screen.findByLabelText(field)).props.value).toBe('120')
})

test('a second "Mark as paid" rests until the bill is read again, which the details offer', async () => {
  const shop = await shopWithBill()
  await renderScreen(<ExpenseScreen />)
  await press(/^Gas Works/)
  // The payment buttons are off until a read has settled, and after the next line none would
  // succeed.
  await readAgain()
  // Only reads of the bills fail from here. The payment itself is still stored, so the screen
  // shows a bill that is out of date.
  const allowReads = refuseReads('pos_expenses')
  await press('Mark as paid')
  await answerAlert('Mark as Paid')
  await screen.findByText(/^Could not refresh this bill/)
  // This press leads to a message instead of a second alert. The single payment row at the end
  // shows that it entered nothing.
  await press('Mark as paid')
  await screen.findByText('Refresh the bill first.')

  allowReads()
  await press('Try Again')
  await screen.findByText('✓ Fully Paid')
  expect(await shop.read('pos_expense_payments')).toMatchObject([{ amount: 300, notes: 'Marked as paid' }])
})

test('"Mark as paid" whose first answer is lost pays once', async () => {
  const shop = await shopWithBill()
  await renderScreen(<ExpenseScreen />)
  await press(/^Gas Works/)
  // With its answer lost, the sender can't tell whether the payment was stored. The repeat must
  // end in one row of 300, not two.
  loseAnswers('POST', 'pos_expense_payments', 1)
  await press('Mark as paid')
  await answerAlert('Mark as Paid')
  await screen.findByText('Payment recorded')
  expect(await shop.read('pos_expense_payments')).toMatchObject([{ amount: 300 }])
})

test('no more is paid than a colleague has corrected the bill to meanwhile', async () => {
  const shop = await shopWithBill()
  await renderScreen(<ExpenseScreen />)
  await press(/^Gas Works/)
  await readAgain()
  // The correction comes after the last read, so the alert still names 300.00 while the bill is
  // down to 30.10. The payment is then refused and no row is written.
  await shop.client.from('pos_expenses').update({ amount: 30.1 }).eq('id', shop.id).throwOnError()
  await press('Mark as paid')
  expect((await answerAlert('Mark as Paid')).message).toMatch(/300\.00$/)
  await screen.findByText(/^The amount of this bill was changed meanwhile/)
  expect(await shop.read('pos_expense_payments')).toEqual([])

  // The second attempt waits until the corrected amount is on screen, since it pays what the
  // screen shows.
  await screen.findByText(/30\.10/)
  await press('Mark as paid')
  await answerAlert('Mark as Paid')
  await screen.findByText('✓ Fully Paid')
  expect(await shop.read('pos_expense_payments')).toMatchObject([{ amount: 30.1 }])
})

test('a payment that a colleague records meanwhile is neither entered twice nor deleted unseen', async () => {
  const shop = await shopWithBill()
  // On a tablet the list stays beside the details.
  await renderScreen(<ExpenseScreen />, { size: TABLET })
  await press(/^Gas Works/)
  await readAgain()
  await press('Record Payment')
  await fill('Payment amount', '100')
  // The colleague enters the same amount as the form holds, so the two payments could easily be
  // one and the same.
  await shop.add('pos_expense_payments', { expense_id: shop.id, amount: 100 })
  await press('Record payment')
  await screen.findAllByText(/^Somebody else has recorded a payment of this bill meanwhile/)
  // A paid amount of 100 is the colleague's payment alone. The entry made here was held back.
  expect(await shop.read('pos_expenses')).toMatchObject([{ paid_amount: 100 }])

  await screen.findByText('33% paid')
  // The form has kept its 100, and now that the other payment is visible a second press records
  // it: 200 of 300 is 67%.
  await press('Record payment')
  await screen.findByText('67% paid')
  // The screen now knows two payments, so the third, added next, is the one it has not seen. It
  // stops the deletion and completes the 300.
  await readAgain()
  await shop.add('pos_expense_payments', { expense_id: shop.id, amount: 100 })
  await press('Delete')
  await answerAlert('Delete')
  await screen.findByText(/^Not deleted: somebody else has recorded a payment/)
  await screen.findByText('✓ Fully Paid')
  expect(await shop.read('pos_expense_payments')).toHaveLength(3)
})

test('a bill that is overdue and partly paid says in the list what is left of it', async () => {
  const shop = await shopWithBill({ due_date: '2020-01-31' })
  await shop.add('pos_expense_payments', { expense_id: shop.id, amount: 100 })
  // The status is set last, so that the payment added before can't replace it.
  await shop.client.from('pos_expenses').update({ status: 'overdue' }).eq('id', shop.id).throwOnError()
  await renderScreen(<ExpenseScreen />)
  await screen.findByText(/^Left: .*200\.00$/)
  expect(screen.getByText(/^Paid: .*100\.00$/)).toBeVisible()
  expect(screen.getByText('Overdue')).toBeVisible()
})

test('a new bill whose answer is lost is listed, and saved again it stays one bill, paid as far as it is', async () => {
  const shop = await signInToShop()
  await shop.add('pos_vendors', { name: 'Gas Works', ...scopeOf(shop) })
  await renderScreen(<ExpenseScreen />, { size: TABLET })
  await press('Add bill')
  await chooseVendorAndKinds()
  await fill('Bill amount', '300')
  // The bill is stored but the form never hears of it, so it stays open for the second "Create
  // bill".
  loseAnswers('POST', 'pos_expenses', 1)
  await press('Create bill')
  await screen.findByRole('button', { name: /^Gas Works, Due .*300\.00, Outstanding$/ })

  const [{ id }] = await shop.read('pos_expenses')
  // A payment between the two attempts shows whether saving again overwrites the bill:
  // `paid_amount` and `status` have to survive.
  await shop.add('pos_expense_payments', { expense_id: id, amount: 100 })
  await press('Create bill')
  await screen.findByText('Expense created')
  // `toMatchObject` also compares the length of an array, so this proves that there is just one
  // bill.
  expect(await shop.read('pos_expenses')).toMatchObject([{ paid_amount: 100, status: 'partial' }])
})

test('a vendor deleted from the form no longer counts as chosen', async () => {
  const shop = await signInToShop()
  await shop.add('pos_vendors', { name: 'Gas Works', ...scopeOf(shop) })
  await renderScreen(<ExpenseScreen />)
  await press('Add bill')
  await chooseVendorAndKinds()
  await fill('Bill amount', '300')
  await press('Add vendor account details')
  await press('Delete vendor')
  await answerAlert('Delete')
  // The field is back to its unchosen name. Category, type and amount are still filled in, so the
  // vendor is what the message below misses.
  await screen.findByRole('button', { name: 'Vendor, Vendor' })
  await press('Create bill')
  await screen.findByText('Please fill in all required fields.')
})

test('an open form keeps its entries at a refetch, and takes an amount of 0', async () => {
  const shop = await shopWithBill()
  await renderScreen(<ExpenseScreen />, { size: TABLET })
  await press(/^Gas Works/)
  await press('Edit')
  // 0 is falsy, so a plain truth check on the amount would take it for an empty field.
  await fill('Bill amount', '0')
  await shop.client.from('pos_expenses').update({ amount: 777 }).eq('id', shop.id).throwOnError()
  await readAgain()
  // The list beside the form shows 777.00, so the refetch has arrived while the form is open. The
  // entry of 0 still wins when saved.
  await screen.findByText(/777\.00/)
  await press('Save bill')
  await screen.findByText('Expense updated')
  expect(await shop.read('pos_expenses')).toMatchObject([{ amount: 0 }])
})

test('a bill without its vendor is shown under an empty name, and can be deleted', async () => {
  const shop = await shopWithBill()
  const { getExpenses } = expenseService
  // The backend embeds no vendor that the account may not read.
  jest
    .spyOn(expenseService, 'getExpenses')
    .mockImplementation(async (...scope) =>
      (await getExpenses(...scope)).map((bill) => ({ ...bill, vendor: null })),
    )
  await renderScreen(<ExpenseScreen />, { size: TABLET })
  // Without a vendor name the row's label begins with its due date.
  await press(/^Due /)
  await screen.findByText('Bill from')
  await press('Delete')
  await answerAlert('Delete')
  await screen.findByText('Select a bill')
  expect(await shop.read('pos_expenses')).toEqual([])
})

test.each([
  { open: 'Add bill', field: 'Bill amount' },
  { open: 'Edit bill', field: 'Bill amount' },
  { open: 'Record Payment', field: 'Payment amount' },
])('a moment without a network leaves the entries of "$open"', async ({ open, field }) => {
  await shopWithBill()
  await renderScreen(<ExpenseScreen />)
  // Creating starts from the list, while the other two forms are opened from the details of a
  // bill.
  if (open !== 'Add bill') await press(/^Gas Works/)
  await readAgain()
  await press(open)
  await fill(field, '123')
  act(goOffline)
  await screen.findByText(/^You're offline\./)
  await act(goOnline)
  await waitFor(() => expect(screen.queryByText(/^You're offline/)).toBeNull())
  expect(screen.getByDisplayValue('123')).toBeVisible()
})

test('back online, the bills are read again', async () => {
  const shop = await shopWithBill()
  await renderScreen(<ExpenseScreen />)
  await press(/^Gas Works/)
  await readAgain()
  // Unknown to the screen until it reads again, and nothing but the return of the network prompts
  // that here: 120 of 300 gives 40%.
  await shop.add('pos_expense_payments', { expense_id: shop.id, amount: 120 })
  act(goOffline)
  await screen.findByText("You're offline")
  await act(goOnline)
  await screen.findByText('40% paid')
})
