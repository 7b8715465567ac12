/*
 * Saves one customer three times under the same id and expects a single customer in the end.
 */
import { openShop, signInNewOwner } from '@test/owner-session'

import { createCustomer, getCustomers } from '@/services/domain/customer-service'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { sendOutbox } from './send-outbox'

const neema = { first_name: 'Neema', last_name: 'Joseph' }

test('a customer saved again after a lost answer, with or without a connection, is one customer', async () => {
  await signInNewOwner()
  openShop()
  const id = randomUUID()
  // Stands for the first save, which reached the backend although its answer was lost.
  await supabase
    .from('customers')
    .insert({ ...neema, id })
    .throwOnError()
  // `false` means without a connection, so this save waits in the outbox. Sending it must succeed
  // although the id is already taken.
  await createCustomer({ ...neema, id }, false)
  expect(await sendOutbox(['customers'])).toMatchObject({ completed: 1, failed: 0 })
  await createCustomer({ ...neema, id, city: 'Moshi' })
  expect(await getCustomers()).toMatchObject([{ id, city: 'Moshi' }])
})
