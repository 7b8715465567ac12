import { goOffline, goOnline, openShop, readOutbox, signInNewOwner } from '../../../test/owner-session'

import { getRecordById } from '@/services/platform/database/records'
import { supabase } from '@/services/platform/supabase'

import { createCustomer, getCustomers } from './customer-service'

const neema = { first_name: 'Neema', phone_number: '0754 210 336' }

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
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
  expect(await getCustomers()).toMatchObject([{ id: customer!.id, total_spent: 80, total_visits: 2 }])
  openShop()
  expect(await getCustomers()).toEqual([])
})

test('without a connection the customer waits on the device for the backend', async () => {
  await signInNewOwner()
  openShop()
  goOffline()
  const customer = await createCustomer(neema, false)
  expect(await getRecordById('customers', customer!.id)).toMatchObject(neema)
  const waiting = { table_name: 'customers', operation: 'insert', record_id: customer!.id }
  expect(await readOutbox()).toMatchObject([waiting])
})
