import { signInNewOwner } from '@test/owner-session'
import { aTicket } from '@test/tickets'

import { storeTicketCompletion } from '@/services/domain/ticket-service/completion'
import { keepChange } from '@/services/domain/ticket-service/outbox'
import { enqueue, type LocalChange } from '@/services/platform/database/outbox'
import { insertRecord, queryRecords } from '@/services/platform/database/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'

import { getCatalogSyncQueueStatus } from './catalog-sync-service'
import { syncService } from './sync-run'
import { isSyncRunNeeded } from './waiting-work'

let user_id: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  user_id = await signInNewOwner()
})

async function payTicket() {
  const ticket = aTicket({ user_id })
  await supabase.rpc('save_ticket_with_items', { p_ticket: ticket, p_items: [] }).throwOnError()
  await writeTransaction((tx) =>
    storeTicketCompletion(tx, { ticketId: ticket.id, paymentId: 1, completedBy: null }),
  )
}

const saveTicket = () =>
  writeTransaction((tx) => keepChange(tx, null, { ticket: aTicket({ user_id }) as never, items: [] }))

test.each([
  {
    what: 'the completion of a paid ticket',
    leave: payTicket,
    table: 'saved_orders',
    row: { status: 'completed' },
  },
  { what: 'a saved ticket', leave: saveTicket, table: 'saved_orders', row: { status: 'active' } },
  {
    what: 'a new customer',
    leave: () => insertRecord('customers', { first_name: 'Asha', user_id }),
    table: 'customers',
    row: { first_name: 'Asha' },
  },
  {
    what: 'a record of any other table',
    leave: () => insertRecord('pos_vendors', { name: 'Bakery', user_id, profile_id: user_id }),
    table: 'pos_vendors',
    row: { name: 'Bakery' },
  },
  {
    what: 'an edit of the catalog',
    leave: () => insertRecord('pos_categories', { name: 'Breads', user_id }),
    table: 'pos_categories',
    row: { name: 'Breads' },
  },
] as const)('$what that was left here calls for a run, until it is sent', async ({ leave, table, row }) => {
  await leave()
  expect(await isSyncRunNeeded()).toBe(true)
  await syncService.syncDataForUser(user_id)
  expect((await supabase.from(table).select()).data).toMatchObject([row])
  expect(await isSyncRunNeeded()).toBe(false)
})

test('an edit that the backend has refused keeps its other tries for later', async () => {
  await insertRecord('pos_categories', { name: 'Breads', user_id, location_id: 'no id' })
  await syncService.syncDataForUser(user_id)
  expect(await getCatalogSyncQueueStatus()).toEqual({ pending: 1, failed: 0 })
  expect(await isSyncRunNeeded()).toBe(false)
})

test('a change of a table that the backend does not have holds up no other, and is given up', async () => {
  const lost = ['1', '2', '3'].map((record_id) => ({ table_name: 'gone', record_id, operation: 'insert' }))
  await writeTransaction((tx) => enqueue(tx, lost as LocalChange[]))
  await insertRecord('customers', { first_name: 'Asha', user_id })
  await syncService.syncDataForUser(user_id)
  expect((await supabase.from('customers').select()).data).toMatchObject([{ first_name: 'Asha' }])
  expect(await isSyncRunNeeded()).toBe(false)
  for (let run = 2; run <= 5; run++) await syncService.syncDataForUser(user_id)
  expect(await queryRecords('sync_queue', "table_name = 'gone' AND status = 'failed'")).toHaveLength(3)
})
