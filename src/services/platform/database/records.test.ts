/*
 * Checks the general functions that read and write rows, together with the outbox that carries
 * each change to the backend. Most tests write through these functions and then compare the local
 * row with what `outboxOf` finds queued for it. Every test starts signed in as `owner`, and the
 * last two sign out to see where the owner is found then.
 */
import '@test/register-settings'

import { randomUUID } from 'node:crypto'

import { anItem, aVariation } from '@test/catalog'
import { LargeSecureStore } from '../large-secure-store'
import { supabase } from '../supabase'
import { getDebugLogs, getPendingSyncItems, safeExecuteQuery, updateCurrentUserId } from './engine'
import {
  addToSyncQueue,
  deleteRecord,
  findAndProcessSyncQueue,
  getCurrentUserId,
  getRecordById,
  insertRecord,
  queryRecords,
  updateRecord,
} from './records'

const [owner, stranger] = [randomUUID(), randomUUID()]
const aCustomer = (over: object = {}) => ({ first_name: 'Asha', user_id: owner, ...over })

/**
 * A change without data is stored as null and read back as null, so tests can tell it from an
 * empty object.
 */
const outboxOf = async (recordId: string) =>
  (await getPendingSyncItems())
    .filter((item) => item.record_id === recordId)
    .map(({ operation, data }) => ({ operation, data: JSON.parse(data ?? 'null') as unknown }))

beforeEach(() => {
  updateCurrentUserId(owner)
  jest.spyOn(console, 'error').mockImplementation(() => undefined)
})
afterEach(() => jest.restoreAllMocks())

test('reads of the owner’s tables show nobody else’s rows, unless the caller asks for a user itself', async () => {
  const mine = await insertRecord('customers', aCustomer({ total_visits: 3 }))
  // The same number of visits as the owner's customer, so only the user can keep this row out of
  // the results.
  const theirs = await insertRecord('customers', aCustomer({ total_visits: 3, user_id: stranger }))
  const find = async (where?: string, values?: unknown[]) =>
    (await queryRecords<{ id: string }>('customers', where, values, 'created_at DESC', 10)).map(
      ({ id }) => id,
    )

  expect(await find()).toEqual([mine!.id])
  // The condition must be put in brackets when the owner is added to it. In `a OR b AND user_id =
  // ?` the AND binds first, and the stranger's row with 3 visits would match `a`.
  expect(await find('total_visits = ? OR total_visits = ?', [3, 4])).toEqual([mine!.id])
  expect(await find('user_id = ?', [stranger])).toEqual([theirs!.id])
  expect(await getRecordById('customers', theirs!.id)).toBeNull()
  expect(await getRecordById('customers', mine!.id)).toMatchObject({ first_name: 'Asha' })
})

test('a new row and its way to the backend are written together', async () => {
  // The backend has more columns for a variation than this device.
  const variation = { ...aVariation(), user_id: owner, sku: 'A-1', sync_status: 'synced', barcode: undefined }
  const written = await insertRecord('pos_variations', variation)
  // The caller's "synced" gives way to "pending", since the backend does not have the row yet.
  // `sku` stays in the result and in the outbox, although the local table has no such column.
  expect(written).toEqual({ ...variation, sync_status: 'pending' })
  expect(await getRecordById('pos_variations', variation.id)).toMatchObject({
    price: 1250.5,
    track_stock: 1,
    barcode: null,
    sync_status: 'pending',
  })
  // JSON drops undefined fields, so the outbox says nothing about `barcode`, while the local row
  // holds null.
  const { barcode: _, ...data } = written!
  expect(await outboxOf(variation.id)).toEqual([{ operation: 'insert', data }])
})

test('a refused row leaves nothing behind but a log entry without secrets', async () => {
  const member = { id: randomUUID(), pin_code: '4711', preferred_name: 'Juma', is_active: true }
  expect(await insertRecord('offline_team_members', member)).toMatchObject(member)
  // The same id a second time is refused, and the outbox keeps only the row of the first insert.
  expect(await insertRecord('offline_team_members', { ...member, preferred_name: 'Again' })).toBeNull()
  expect(await outboxOf(member.id)).toHaveLength(1)

  const [log] = await getDebugLogs(1)
  expect(log).toMatchObject({ level: 'error', message: 'no rows affected for offline_team_members' })
  expect(log!.data).toContain('Again')
  expect(log!.data).not.toContain('4711')
})

test('a change reaches the backend also without a local row, and never only one of the two', async () => {
  const id = randomUUID()
  // The id in the data loses against the id argument, so a change cannot move to another record.
  expect(await updateRecord('pos_items', id, { id: 'other', name: 'Mandazi' })).toMatchObject({ id })
  const change = { operation: 'update', data: { id, name: 'Mandazi', sync_status: 'pending' } }
  expect(await outboxOf(id)).toEqual([change])

  const { variations: _, ...item } = anItem({ user_id: owner })
  await insertRecord('pos_items', item)
  // The negative stock is refused, and the valid new name must go with it. The one outbox row left
  // is that of the insert.
  expect(await updateRecord('pos_items', item.id, { name: 'Half', stock_quantity: -1 })).toBeNull()
  expect(await getRecordById('pos_items', item.id)).toMatchObject({ name: item.name })
  expect(await outboxOf(item.id)).toHaveLength(1)
})

test('a deleted row goes to the backend with what it was', async () => {
  const customer = await insertRecord('customers', aCustomer())
  expect(await deleteRecord('customers', customer!.id)).toBe(true)
  expect(await getRecordById('customers', customer!.id)).toBeNull()
  // The first entry is the insert, which `{}` matches whatever it holds.
  expect(await outboxOf(customer!.id)).toMatchObject([{}, { operation: 'delete', data: aCustomer() }])
  const unknown = randomUUID()
  // A row that is not on this device may still exist in the backend, so the delete is queued all
  // the same, with no data to show.
  expect(await deleteRecord('customers', unknown)).toBe(true)
  expect(await outboxOf(unknown)).toEqual([{ operation: 'delete', data: null }])
})

test('the local replay takes the 50 oldest changes, and keeps what it cannot apply', async () => {
  // Rows left by the tests above would be older and take places among the 50.
  await safeExecuteQuery('DELETE FROM sync_queue')
  // The oldest change has no local row to update, so it takes a place in the batch but stays
  // queued.
  await addToSyncQueue('customers', randomUUID(), 'update', { id: 'nobody', first_name: 'Nobody' })
  const customers = Array.from({ length: 59 }, () => ({ id: randomUUID(), ...aCustomer() }))
  for (const customer of customers) await addToSyncQueue('customers', customer.id, 'insert', customer)
  await findAndProcessSyncQueue()
  // Of 60 changes the replay takes this update and customers 0 to 48. Those 49 inserts are done,
  // so 60 - 49 = 11 remain. Customers 48 and 49 below are the two sides of the limit.
  expect(await getPendingSyncItems()).toHaveLength(11)
  expect(await getRecordById('customers', customers[48]!.id)).not.toBeNull()
  expect(await getRecordById('customers', customers[49]!.id)).toBeNull()
})

test('without a session, the owner is who last signed in on this device', async () => {
  updateCurrentUserId(null)
  expect(await getCurrentUserId()).toBeNull()
  // The owner has the later `updated_at` and is inserted last, the stranger the earlier one.
  await safeExecuteQuery(
    `INSERT INTO auth_data (id, updated_at) VALUES (?, '2026-01-01'), (?, '2026-01-02')`,
    [stranger, owner],
  )
  expect(await getCurrentUserId()).toBe(owner)
})

test('offline, the owner of an expired session is found at once', async () => {
  updateCurrentUserId(null)
  jest.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Network request failed'))
  // `expires_at` counts seconds since 1970, so the session expired long ago and would need a
  // refresh, which cannot succeed without a network.
  const session = { access_token: 'old', refresh_token: 'old', expires_at: 1, user: { id: owner } }
  // The brackets reach a protected field, so the session is stored under the very key that the
  // client reads.
  const item = supabase.auth['storageKey']
  await LargeSecureStore.setItem(item, JSON.stringify(session))
  expect(await getCurrentUserId()).toBe(owner)
  await LargeSecureStore.removeItem(item)
})
