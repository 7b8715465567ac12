import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

let client: Account['client']

beforeAll(async () => {
  ;({ client } = await signUpOwner())
})

const at = (time: string) => `2026-01-05T${time}:00+00:00`
const hours: Record<string, number> = { '16:20': 8.33, '23:00': 15 }

/** A clock session and its shift log, as a register sends them: open, or ended at a time. */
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
        id: logId,
        clock_session_id: id,
        ...times(end),
        actual_hours: end ? hours[end] : null,
        status: end ? 'completed' : 'active',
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

describe('with a session at each of two registers', () => {
  const DAY = Date.parse('2026-01-05T00:00:00Z')
  const hour = (count: number) => new Date(DAY + count * 3_600_000).toISOString()

  interface Told {
    from: number
    until: number
    /** Ended by a clock-out, not by signing out. */
    isClockOut?: boolean
    seen?: number[]
  }

  /**
   * The orders in which the events of two registers can arrive. Capitals are clock-ins, which come before their end.
   */
  const ORDERS = ['AaBb', 'ABab', 'ABba', 'BAab', 'BAba', 'BbAa', 'aBb', 'BbaAa', 'aBba', 'bAa', 'ab', 'ba']

  async function sumHours(order: string, sessions: Record<string, Told>) {
    const { data: member } = await client
      .from('team_members')
      .insert({ preferred_name: 'Ada', pin_code: String(nextPin++) })
      .select('id')
      .single()
      .throwOnError()
    const ids: Record<string, string> = { a: randomUUID(), b: randomUUID() }
    for (const letter of order) {
      const register = letter.toLowerCase()
      const { from, until, isClockOut = true, seen = [] } = sessions[register]!
      const isOpen = letter !== register
      const common = { team_member_id: member.id, clock_in_time: hour(from) }
      const end = { clock_out_time: isOpen ? null : hour(until) }
      const session = { id: ids[register], ...common, ...end, is_active: isOpen }
      const facts = { ends_work: !isOpen && isClockOut, seen_at: isOpen ? [] : seen.map(hour) }
      const hoursHere = isOpen ? null : until - from
      await client
        .from('clock_sessions')
        .upsert({ ...session, ...facts, total_hours: hoursHere })
        .throwOnError()
      const log = { id: ids[register], clock_session_id: ids[register], ...common, ...end }
      const status = isOpen ? 'active' : 'completed'
      await client
        .from('shift_logs')
        .upsert({ ...log, status, actual_hours: hoursHere })
        .throwOnError()
    }
    const mine = { team_member_id: member.id }
    const { data: rows } = await client.from('clock_sessions').select('total_hours, is_active').match(mine)
    const { data: logs } = await client.from('shift_logs').select('actual_hours, status').match(mine)
    expect([
      rows!.some(({ is_active }) => is_active),
      logs!.some(({ status }) => status === 'active'),
    ]).toEqual([false, false])
    return [
      rows!.reduce((sum, { total_hours }) => sum + total_hours, 0),
      logs!.reduce((sum, { actual_hours }) => sum + actual_hours, 0),
    ]
  }
  let nextPin = 1000

  test.each<{ why: string; a: Told; b: Told; hours: number }>([
    { why: 'one after the other', a: { from: 8, until: 11 }, b: { from: 12, until: 16 }, hours: 7 },
    { why: 'left for the other one', a: { from: 8, until: 13 }, b: { from: 12, until: 16 }, hours: 8 },
    {
      why: 'the first is left open until the shop closes',
      a: { from: 8, until: 20, isClockOut: false },
      b: { from: 12, until: 16 },
      hours: 8,
    },
    {
      why: 'only signed out at the second, and at work at the first',
      a: { from: 8, until: 18 },
      b: { from: 12, until: 13, isClockOut: false },
      hours: 10,
    },
    {
      why: 'home for two hours after the second, then back at the first',
      a: { from: 8, until: 18, seen: [15, 17] },
      b: { from: 12, until: 13 },
      hours: 8,
    },
    {
      why: 'back at the first before somebody else takes the second',
      a: { from: 8, until: 18, seen: [12.5] },
      b: { from: 12, until: 13 },
      hours: 10,
    },
  ])('$hours hours, in whatever order they are told: $why', async ({ a, b, hours: worked }) => {
    const sums: Record<string, number[]> = {}
    for (const order of ORDERS) sums[order] = await sumHours(order, { a, b })
    expect(sums).toEqual(Object.fromEntries(ORDERS.map((order) => [order, [worked, worked]])))
  })
})
