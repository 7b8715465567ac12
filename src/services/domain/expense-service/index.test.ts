import { openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { supabase } from '@/services/platform/supabase'
import type { NewExpense, Vendor } from '@/types/expense'

import { expenseService } from '.'

let owner: string
let location: string
let dairy: Vendor

beforeAll(async () => void (owner = await signInNewOwner()))
beforeEach(async () => {
  location = openShop()
  dairy = await expenseService.createVendor({ name: 'Dairy' }, owner, location, owner)
})

const addBill = (fields: Partial<NewExpense>, place = location) =>
  expenseService.createExpense({ vendor_id: dairy.id, amount: 100, ...fields }, owner, place, owner)

const pay = (expense_id: string, amount: number, id: string = randomUUID()) =>
  expenseService.createExpensePayment({ id, expense_id, amount, payment_method: 'manual' }, owner, owner)

test("a location's bills come with their vendor, the earliest due first, by status or all", async () => {
  const late = await addBill({ due_date: '2030-05-01' })
  const early = await addBill({ due_date: '2030-01-01' })
  await addBill({}, randomUUID())
  await pay(late.id, 40)

  expect(await expenseService.getExpenses(owner, location, 'all')).toMatchObject([
    { id: early.id, status: 'outstanding', vendor: { name: 'Dairy' } },
    { id: late.id, status: 'partial', paid_amount: 40 },
  ])
  expect(await expenseService.getExpenses(owner, location, 'partial')).toMatchObject([{ id: late.id }])
})

test('the summary tells open from overdue, and a draft is neither', async () => {
  await pay((await addBill({})).id, 40)
  await pay((await addBill({ amount: 50 })).id, 50)
  await addBill({ amount: 7, status: 'draft' })
  await addBill({ amount: 20, due_date: '2020-01-01' })
  await expenseService.updateOverdueExpenses()

  const summary = await expenseService.getExpenseSummary(owner, location)
  expect(summary).toEqual({ total: 177, paid: 90, outstanding: 60, overdue: 20 })
})

test('more bills than one answer holds are all listed and summed', async () => {
  const bill = { vendor_id: dairy.id, location_id: location, amount: 2 }
  await supabase
    .from('pos_expenses')
    .insert(Array.from({ length: 1001 }, () => bill))
    .throwOnError()

  expect(await expenseService.getExpenses(owner, location)).toHaveLength(1001)
  expect(await expenseService.getExpenseSummary(owner, location)).toMatchObject({ total: 2002 })
})

test('a payment that is sent again counts once, and is not taken for one of another amount', async () => {
  const bill = await addBill({})
  const first = await pay(bill.id, 30)
  const rest = await pay(bill.id, 70)

  expect(await pay(bill.id, 70, rest.id)).toEqual(rest)
  await expect(pay(bill.id, 20, rest.id)).rejects.toThrow('Your first try was recorded after all')
  expect(await expenseService.getExpense(bill.id)).toMatchObject({ paid_amount: 100, status: 'paid' })
  expect(await expenseService.getExpensePayments(bill.id)).toEqual([rest, first])
})

test("what the backend refuses is thrown as the backend's error", async () => {
  const bill = await addBill({})
  await expect(pay(bill.id, 100.01)).rejects.toMatchObject({
    message: 'Payment exceeds the remaining amount',
  })
  await expect(expenseService.deleteVendor(dairy.id)).rejects.toMatchObject({ code: '23503' })
  await expect(expenseService.getVendor(randomUUID())).rejects.toMatchObject({ code: 'PGRST116' })
})

test("the backend's categories get the built-in icons", async () => {
  const categories = await expenseService.getExpenseCategories()
  expect(categories[0]).toEqual({ id: 'advertising', name: 'Advertising', icon: '📣' })
  expect(categories.filter(({ icon }) => icon === '📋')).toMatchObject([{ id: 'other' }])
})
