import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

let client: Account['client']

beforeAll(async () => {
  ;({ client } = await signUpOwner())
})

const at = (time: string) => `2026-01-05T${time}:00+00:00`
const hours: Record<string, number> = { '16:20': 8.33, '23:00': 15 }

/** A session and its shift log as a register sends them: open, or ended at a time. */
function aDay() {
  const [id, logId] = [randomUUID(), randomUUID()]
  const times = (end?: string) => ({ clock_in_time: at('08:00'), clock_out_time: end ? at(end) : null })
  const send = (table: string, row: object) => client.from(table).upsert(row).throwOnError()
  const read = async (table: string, key: string) =>
    (await client.from(table).select().eq('id', key).single()).data
  return {
    session: (end?: string) =>
      send('clock_sessions', { id, ...times(end), total_hours: end ? hours[end] : null, is_active: !end }),
    log: (end?: string) =>
      send('shift_logs', {
        ...{ id: logId, clock_session_id: id, ...times(end) },
        ...{ actual_hours: end ? hours[end] : null, status: end ? 'completed' : 'active' },
      }),
    read: () => Promise.all([read('clock_sessions', id), read('shift_logs', logId)]),
  }
}

test.each([
  { why: 'a later end', sent: ['session', 'log', 'session 16:20', 'session 23:00', 'log 23:00'] },
  { why: 'an earlier end that comes late', sent: ['session 23:00', 'log 23:00', 'session 16:20'] },
  { why: 'a clock-in that comes after its clock-out', sent: ['session 16:20', 'session', 'log'] },
  { why: 'a register that has no log to end', sent: ['session', 'log', 'session 16:20'] },
  { why: 'a longer log that comes last', sent: ['session 16:20', 'log 23:00'] },
  {
    why: 'a log that ends before its session arrives',
    sent: ['log 16:20', 'log', 'log 23:00', 'session 16:20'],
  },
])('08:00 to 16:20 stays 8.33 hours: $why', async ({ sent }) => {
  const day = aDay()
  for (const step of sent) {
    const [kind, end] = step.split(' ') as ['session' | 'log', string?]
    await day[kind](end)
  }
  expect(await day.read()).toMatchObject([
    { clock_out_time: at('16:20'), total_hours: 8.33, is_active: false },
    { clock_out_time: at('16:20'), actual_hours: 8.33, status: 'completed' },
  ])
})
