/*
 * Calls procedures through the client and checks how their results arrive: as bare values, as
 * nothing, as nested JSON or as rows that can be filtered. A team member is inserted first, since
 * the shift test starts a shift for that member. The closing table of cases compares refusals by
 * status, code and message.
 */
import { randomUUID } from 'node:crypto'

import { anonymous } from '@test/backend'
import { insertAll, newOwner } from './test-client'

const { client, userId } = newOwner()
const member = randomUUID()

beforeAll(() =>
  insertAll(client, { team_members: [{ id: member, preferred_name: 'Ada', pin_code: '0001' }] }),
)

test('a value comes bare', async () => {
  const { data } = await client.rpc('get_pos_server_time')
  expect(Date.parse(data)).not.toBeNaN()
  // A random address makes sure that no user has it, so `false` is the expected value.
  const unknown = { email_input: `${randomUUID()}@example.com` }
  expect(await anonymous().rpc('check_user_exists_simple', unknown)).toMatchObject({
    data: false,
    status: 200,
  })
  // With `get` the argument travels in the address instead of a JSON body, and the result must be
  // the same.
  expect(await client.rpc('check_user_exists_simple', unknown, { get: true })).toMatchObject({ data: false })
})

test('a procedure without an answer answers nothing', async () => {
  expect(await client.rpc('update_overdue_expenses')).toMatchObject({ error: null, data: null, status: 204 })
})

test('structured arguments keep their shape, and those left out take their defaults', async () => {
  const sale = { client_txn_id: randomUUID(), reference: randomUUID(), amount: 12.5 }
  const { data } = await client.rpc('sync_offline_payment', {
    p_payment: { ...sale, provider_metadata: { a: [1] } },
  })
  expect(data).toMatchObject({
    created: true,
    payment: { ...sale, provider_metadata: { a: [1] } },
    items: [],
  })
})

test('rows can be chosen, ordered and picked like those of a table', async () => {
  // Each use needs a new request, so this is a function and not a shared query.
  const open = () => client.rpc('get_active_shift_log', { p_team_member_id: member })
  // This must run before `start_shift`. It shows that a set without rows is an empty list, not
  // null.
  expect((await open()).data).toEqual([])
  const { data: id } = await client.rpc('start_shift', { p_team_member_id: member })
  expect(
    (await open().select('id, status').eq('status', 'active').order('clock_in_time').single()).data,
  ).toEqual({
    id,
    status: 'active',
  })
  expect((await open().neq('status', 'active')).data).toEqual([])
})

test.each([
  [
    'an unknown procedure',
    () => client.rpc('nothing_here', { a: 1 }),
    404,
    'PGRST202',
    'Could not find the function public.nothing_here(a) in the schema cache',
  ],
  [
    'an unknown argument',
    () => client.rpc('get_pos_server_time', { zone: 'x' }),
    404,
    'PGRST202',
    'Could not find the function public.get_pos_server_time(zone) in the schema cache',
  ],
  [
    'a rule of the business',
    () => client.rpc('ensure_owner_team_member', { owner_user_id: userId, requested_pin: 'x' }),
    400,
    'P0001',
    'Owner passcode must be exactly 4 digits',
  ],
])('%s is refused', async (_what, ask, status, code, message) => {
  // The two unknown calls share a code, so the message shows which name and arguments were
  // searched for.
  expect(await ask()).toMatchObject({ data: null, status, error: { code, message } })
})
