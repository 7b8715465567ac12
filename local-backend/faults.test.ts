/*
 * Exercises the fault board over HTTP: failing statuses, dropped and hanging requests, cut
 * websockets and refused input. Each test that adds a working fault signs up its own account and
 * limits the fault to it, so tests running side by side do not hit each other.
 */
import { backend, signUpOwner } from '@test/backend'

const faults = `${backend.url}/test/faults`
const addFault = async (fault: object) => {
  const { status } = await fetch(faults, { method: 'POST', body: JSON.stringify(fault) })
  return status
}

test('the next matching requests of one account fail, and nothing else', async () => {
  const { client, userId: user } = await signUpOwner()
  const other = await signUpOwner()
  const read = (from = client) => from.from('pos_items').select('id')
  // The method is given in small letters on purpose or not, it matches either way, since the board
  // turns it into capitals.
  await addFault({ path: '/rest/v1/pos_items', method: 'get', status: 503, times: 2, user })

  // These three requests differ from the fault in account, method and path in turn. None of them
  // may use up one of its two times.
  expect((await read(other.client)).status).toBe(200)
  expect((await client.from('pos_items').insert({ name: 'Tea' })).status).toBe(201)
  expect((await client.from('pos_categories').select('id')).status).toBe(200)
  const { data } = await client.auth.getSession()
  // A plain `fetch` sends exactly one request for each call, so the count is exact: two answers of
  // 503, then the usual 200.
  const statusOf = async () => {
    const headers = { authorization: `Bearer ${data.session!.access_token}` }
    return (await fetch(`${backend.url}/rest/v1/pos_items?select=id`, { headers })).status
  }
  expect([await statusOf(), await statusOf(), await statusOf()]).toEqual([503, 503, 200])
})

test('requests can be dropped or left hanging, until the faults are cleared', async () => {
  const { client, userId: user } = await signUpOwner()
  // The star stands for `pos` here, and the question mark is taken literally, as the path is
  // matched together with its query.
  const path = '/rest/v1/*_items?select=id'
  const read = (signal: AbortSignal) => client.from('pos_items').select('id').retry(false).abortSignal(signal)

  await addFault({ path, status: 'drop', user })
  expect((await read(AbortSignal.timeout(10_000))).error?.message).toContain('fetch failed')
  // One hanging request leaves some of the five times over, so the last read succeeds only because
  // `DELETE` cleared the fault.
  await addFault({ path, status: 'hang', times: 5, user })
  expect((await read(AbortSignal.timeout(200))).error?.message).toContain('Timeout')
  await fetch(`${faults}?user=${user}`, { method: 'DELETE' })
  expect((await read(AbortSignal.timeout(10_000))).error).toBeNull()
})

test('an open websocket is cut, and the client finds its way back', async () => {
  const { client, userId: user } = await signUpOwner()
  const statuses: string[] = []
  let isBack = () => {}
  const back = new Promise<void>((resolve) => (isBack = resolve))
  await new Promise<void>((resolve) =>
    client.channel('cut').subscribe((status) => {
      // The length is read before the push. The first `SUBSCRIBED` finds an empty list and ends
      // the wait for joining; a later one finds entries and resolves `back`.
      if (status === 'SUBSCRIBED') (statuses.length > 0 ? isBack : resolve)()
      statuses.push(status)
    }),
  )
  await addFault({ path: '/realtime/v1/websocket', status: 'drop', user })
  await back
  expect(statuses).toEqual(['SUBSCRIBED', 'CHANNEL_ERROR', 'SUBSCRIBED'])
  await client.removeAllChannels()
})

// In turn: no path, a status below 400, and a word that is neither `hang` nor `drop`.
test.each([{ status: 500 }, { path: '/rest', status: 200 }, { path: '/rest', status: 'break' }])(
  'refuses the fault %j',
  async (fault) => expect(await addFault(fault)).toBe(400),
)
