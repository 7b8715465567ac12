/*
 * Runs the customer service against a backend and the device's own database, from creating and
 * listing customers to their activity, groups, filters and statistics. Each test signs in a new
 * owner first, so customers of earlier tests do not show up in its lists and counts. Many tests
 * then open a shop, which becomes the current location, and several ask the same question online
 * and offline to hold both paths to one answer.
 */
import { randomUUID } from 'node:crypto'

import { failNext, goOffline, goOnline, openShop, readOutbox, signInNewOwner } from '@test/owner-session'
import { setClockAhead } from '@test/wrong-clock'

import { getRecordById } from '@/services/platform/database/records'
import { supabase } from '@/services/platform/supabase'
import { changesBetween } from '@/utils/changes'

import { createCustomer, deleteCustomer, getCustomerById, getCustomers, updateCustomer } from '.'
import { getCustomerActivity } from './activity'
import { addCustomerToGroup, createCustomerGroup, getCustomerGroups, removeCustomerFromGroup } from './groups'
import { type CustomerFilter, filterCustomers, searchCustomers } from './search'
import { getCustomerStats } from './stats'
import { addCustomerTransaction, getCustomerTransactions } from './transactions'

const neema = { first_name: 'Neema', phone_number: '0754 210 336' }

// Some tests provoke failures on purpose, and their logging would clutter the output.
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
// A test that went offline, even one that failed halfway, must not leave the next one without a
// connection.
afterEach(goOnline)

test('a new customer is listed where it was made, with what it has spent there', async () => {
  const user_id = await signInNewOwner()
  const location_id = openShop()
  const customer = await createCustomer(neema)
  expect(customer).toMatchObject({ ...neema, user_id, location_id })
  const paid = (reference: string) => ({
    reference,
    customer_id: customer!.id,
    amount: 40,
    location_id,
    api_source: 'TERMINAL',
  })
  await supabase
    .from('payments')
    .insert([paid('A-1'), paid('A-2')])
    .throwOnError()
  // The spy starts after the payments are stored, so it sees just the listing. Exactly one
  // request, to customers, shows that the totals of 80 and 2 come with the rows and not from a
  // second read of payments.
  const requests = jest.spyOn(globalThis, 'fetch')
  expect(await getCustomers()).toMatchObject([{ id: customer!.id, total_spent: 80, total_visits: 2 }])
  expect(requests.mock.calls.map(([address]) => String(address))).toEqual([
    expect.stringContaining('/customers?'),
  ])
  requests.mockRestore()
  // A second shop becomes the current location, and the customer of the first is not listed there.
  openShop()
  expect(await getCustomers()).toEqual([])
})

test('a customer is new on the day that it is, also by a tablet whose clock has lost a year', async () => {
  await signInNewOwner()
  // Read before the clock is moved, so it is the real time to compare with.
  const madeAt = Date.now()
  const created_at = new Date(madeAt - 60 * 86_400_000).toISOString()
  await supabase.from('customers').insert({ first_name: 'Juma', created_at }).throwOnError()
  // The device now believes it is 400 days earlier. A customer dated by that clock would fail the
  // comparison with madeAt below, which allows 10 seconds.
  setClockAhead(-400 * 86_400_000)
  await getCustomers()
  const customer = await createCustomer(neema)
  expect(Date.parse(customer!.created_at)).toBeGreaterThan(madeAt - 10_000)
  // Both customers count in the total, but the one dated 60 days back is not new.
  expect(await getCustomerStats()).toMatchObject({ totalCustomers: 2, newCustomersThisMonth: 1 })
})

test('without a connection the customer waits on the device for the backend', async () => {
  await signInNewOwner()
  openShop()
  goOffline()
  const customer = await createCustomer(neema, false)
  expect(await getRecordById('customers', customer!.id)).toMatchObject(neema)
  const waiting = { table_name: 'customers', operation: 'insert', record_id: customer!.id }
  // The array must match in length too, so exactly one change is waiting.
  expect(await readOutbox()).toMatchObject([waiting])
})

/**
 * Returns just the id; the `!` holds because an online creation either returns a row or throws.
 */
const add = async (first_name: string, more = {}) => (await createCustomer({ first_name, ...more }))!.id
const names = (customers: { first_name: string }[]) => customers.map(({ first_name }) => first_name)

/**
 * An edit that was loaded with Arusha as the city and changes it to the given one.
 */
const moveTo = (city: string) => changesBetween({ city: 'Arusha' }, { city })

/**
 * The first amount is the newest payment, and each further one is a minute older: `pay(id, 7, 10)`
 * dates the 7 now and the 10 a minute ago.
 */
async function pay(customer_id: string, ...amounts: number[]) {
  const payments = amounts.map((amount, minute) => ({
    reference: randomUUID(),
    customer_id,
    amount,
    api_source: 'TERMINAL',
    created_at: new Date(Date.now() - 60_000 * minute).toISOString(),
  }))
  await supabase.from('payments').insert(payments).throwOnError()
}

test.each([true, false])('lists are searched literally, sorted and paged (online: %s)', async (online) => {
  await signInNewOwner()
  openShop()
  // The second name holds characters with a meaning in filters: a comma, quotes, brackets and a
  // percent sign. Read as a wildcard, '%' would find all three customers; read as a condition,
  // 'z,first_name.neq.z' would too.
  for (const name of ['Baraka', 'A,b ("x") 5%', 'Chiku']) await add(name)
  const list = async (options: Parameters<typeof getCustomers>[0]) =>
    names(await getCustomers(options, online))
  expect(await list({ search: ',B ("x")' })).toEqual(['A,b ("x") 5%'])
  expect(await list({ search: '%' })).toEqual(['A,b ("x") 5%'])
  expect(await list({ search: 'z,first_name.neq.z' })).toEqual([])
  // Ascending, the order is 'A,b…', Baraka, Chiku, so offset 1 gives Baraka. The next line leaves
  // out sortOrder and gets the default, descending, hence Chiku.
  expect(await list({ sortBy: 'first_name', sortOrder: 'asc', offset: 1, limit: 1 })).toEqual(['Baraka'])
  expect(await list({ sortBy: 'first_name', limit: 1 })).toEqual(['Chiku'])
})

test('regulars stand before contacts that never bought, on the backend, on the device and on each page', async () => {
  await signInNewOwner()
  openShop()
  // The regulars are made before the contacts, so ordering by creation alone would put them last.
  const [last, latest] = [await add('Last week'), await add('Today')]
  for (const contact of ['Old contact', 'New contact']) await add(contact)
  await pay(latest, 10)
  const created_at = new Date(Date.now() - 7 * 86_400_000).toISOString()
  await supabase
    .from('payments')
    .insert({ reference: randomUUID(), customer_id: last, amount: 10, api_source: 'TERMINAL', created_at })
    .throwOnError()
  // Four customers in pages of three: the second page shows that the order holds across the cut.
  // Contacts without a visit come last, the newer one first.
  const pages = async (online: boolean) => [
    names(await getCustomers({ limit: 3 }, online)),
    names(await getCustomers({ limit: 3, offset: 3 }, online)),
  ]
  const expected = [['Today', 'Last week', 'New contact'], ['Old contact']]
  expect(await pages(true)).toEqual(expected)
  expect(await pages(false)).toEqual(expected)
})

test("an edit moves the customer here; a deleted one and another owner's are nowhere", async () => {
  await signInNewOwner()
  openShop()
  const [id, gone] = [await add('Neema'), await add('Gone')]
  // Opened after both customers were made, so the update has another location to move Neema to.
  const location_id = openShop()
  expect(await updateCustomer(id, moveTo('Moshi'))).toMatchObject({ city: 'Moshi', location_id })
  // Read from the device's copy. The strict `false` would not match a 0, so the local row must
  // come back with real booleans.
  expect(await getCustomerById(id, false)).toMatchObject({ city: 'Moshi', subscribe_to_marketing: false })
  await deleteCustomer(gone)
  // The deleted customer must be gone from the device as well as from the backend.
  expect([await getCustomerById(gone), await getCustomerById(gone, false)]).toEqual([null, null])
  await signInNewOwner()
  expect([await getCustomerById(id), await getCustomerById(id, false)]).toEqual([null, null])
  await expect(updateCustomer(id, moveTo('Tanga'))).rejects.toMatchObject({ code: 'PT410' })
})

test('the activity has the totals, the points, and the 20 newest purchases; a failure is marked', async () => {
  const owner = await signInNewOwner()
  const customer_id = await add('Neema')
  // 22 payments: 7 + 21 × 10 = 217. The count of 22 exceeds the 20 purchases that are listed, so
  // it must come from the totals.
  await pay(customer_id, 7, ...Array<number>(21).fill(10))
  const [program_id, current_tier_id] = [randomUUID(), randomUUID()]
  await supabase.from('loyalty_programs').insert({ id: program_id }).throwOnError()
  await supabase
    .from('loyalty_tiers')
    .insert({ id: current_tier_id, program_id, name: 'Gold' })
    .throwOnError()
  const wallet = { customer_id, current_tier_id, points_balance: 12 }
  await supabase.from('customer_loyalty_wallets').insert(wallet).throwOnError()

  const activity = await getCustomerActivity(customer_id)
  expect(activity).toMatchObject({ loyaltyPoints: 12, loyaltyTierName: 'Gold', purchaseCount: 22 })
  expect(activity).toMatchObject({ totalVisits: 22, totalSpent: 217 })
  // The 7 is the newest. It was stored without a payment_method, so its api_source is shown
  // instead.
  expect(activity.recentPurchases[0]).toMatchObject({ amount: 7, payment_method: 'TERMINAL', item_count: 0 })

  // One failed read out of three is enough to mark the whole activity, and the 12 points seen
  // before fall back to 0.
  await failNext(owner, 'GET', 'customer_loyalty_wallets')
  expect(await getCustomerActivity(customer_id)).toMatchObject({ hasFailed: true, loyaltyPoints: 0 })
})

test('filters, groups and statistics span all locations; a transaction leaves the totals alone', async () => {
  await signInNewOwner()
  // With no customers yet, the percentage and the average are 0 and not the NaN of 0 / 0.
  expect(await getCustomerStats()).toMatchObject({ returningCustomersPercentage: 0, avgCustomerSpend: 0 })
  const regular = await add('Neema', { last_name: 'mushi' })
  // The second customer belongs to another location than the first, yet both are found below.
  openShop()
  const stranger = await add('Omari')
  await pay(regular, 30, 50)
  // Were this 5 counted, Neema's spend would be 85 and not 80, and the average below would change
  // with it.
  await addCustomerTransaction({ customer_id: regular, amount: 5 })
  expect(await getCustomerTransactions(regular)).toMatchObject([{ amount: 5 }])

  const { id: groupId } = await createCustomerGroup('Staff')
  await addCustomerToGroup(stranger, groupId)
  await expect(addCustomerToGroup(stranger, groupId)).rejects.toThrow('Customer is already in this group')
  // The refused second attempt has not raised the count.
  expect(await getCustomerGroups()).toMatchObject([{ name: 'Staff', member_count: 1 }])

  const cases: [CustomerFilter, string[]][] = [
    [{}, ['Omari', 'Neema']],
    [{ lastVisited: 'recent', minSpent: 80, hasVisited: true }, ['Neema']],
    [{ hasVisited: false }, ['Omari']],
    [{ maxSpent: 0 }, ['Omari']],
    [{ groupId }, ['Omari']],
    [{ createdBefore: '2020-01-01' }, []],
  ]
  for (const [filter, found] of cases) expect(names(await filterCustomers(filter))).toEqual(found)
  expect(await searchCustomers('MUSH')).toMatchObject([{ fullName: 'Neema mushi', initials: 'NM' }])
  // One of the two customers came more than once, hence 50; the 80 spent between the two makes 40.
  expect(await getCustomerStats()).toEqual({
    totalCustomers: 2,
    newCustomersThisMonth: 2,
    returningCustomersPercentage: 50,
    avgCustomerSpend: 40,
  })
  await removeCustomerFromGroup(stranger, groupId)
  expect(await getCustomerGroups()).toMatchObject([{ member_count: 0 }])
})
