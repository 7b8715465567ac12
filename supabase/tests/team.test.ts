import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

const ensureOwner = ({ client, userId }: Account, requested_pin?: string) =>
  client.rpc('ensure_owner_team_member', { owner_user_id: userId, requested_pin })

const readMembers = async ({ client }: Account) =>
  (await client.from('team_members').select('*, job_role:job_roles(name)').throwOnError()).data!

async function hire({ client }: Account, pin_code: string) {
  const member = { preferred_name: 'Ada', pin_code }
  return (await client.from('team_members').insert(member).select('id').single().throwOnError()).data!.id
}

describe('the owner as a member of the team', () => {
  test('is made once, with the built-in roles', async () => {
    const account = await signUpOwner()
    await account.client.from('profiles').update({ username: 'Asha' }).eq('id', account.userId).throwOnError()
    const answers = await Promise.all([1, 2, 3].map(() => ensureOwner(account).throwOnError()))
    const older = await account.client.rpc('ensure_owner_role_and_member', { owner_user_id: account.userId })
    const [member, ...more] = await readMembers(account)
    expect(more).toEqual([])
    expect(member).toMatchObject({
      preferred_name: 'Asha',
      user_id: account.userId,
      job_role: { name: 'Owner' },
    })
    expect([...answers, older].map(({ data }) => data)).toEqual(Array(4).fill(member.id))

    const { data: roles } = await account.client.from('job_roles').select().order('level')
    expect(roles!.map(({ name, level, is_system }) => [name, level, is_system])).toEqual([
      ['Sales Associate', 20, false],
      ['Cashier', 50, false],
      ['Manager', 80, false],
      ['Owner', 100, false],
    ])
    expect(roles![1]!.permissions).toMatchObject({
      pos: { delete: false, charge_cart: true },
      customers: { update: true, delete: false },
      settings: { create: false, read: false, update: false, delete: false },
    })
  })

  test('changes the PIN only when asked to, and gets back a lost role', async () => {
    const account = await signUpOwner()
    await ensureOwner(account, '0042').throwOnError()
    await account.client.from('job_roles').delete().eq('name', 'Owner').throwOnError()
    await ensureOwner(account).throwOnError()
    expect(await readMembers(account)).toMatchObject([{ pin_code: '0042', job_role: { name: 'Owner' } }])
    await ensureOwner(account, '0043').throwOnError()
    expect(await readMembers(account)).toMatchObject([{ pin_code: '0043' }])

    await hire(account, '1111')
    expect((await ensureOwner(account, '1111')).error?.code).toBe('23505')
    for (const pin of ['', '123', '12345', '12a4', '١٢٣٤']) {
      expect((await ensureOwner(account, pin)).error).toMatchObject({
        code: 'P0001',
        message: 'Owner passcode must be exactly 4 digits',
      })
    }
  })
})

test('who is hired for a location that is deleted may work at all of them', async () => {
  const { client } = await signUpOwner()
  const open = async (name: string) =>
    (await client.from('pos_locations').insert({ name }).select('id').single().throwOnError()).data!.id
  const [left, removed, market] = await Promise.all(['Harbour', 'Pier', 'Market'].map(open))
  const hireFor = (preferred_name: string, location_id: string, pin_code: string) =>
    client.from('team_members').insert({ preferred_name, location_id, pin_code }).throwOnError()
  await hireFor('Ada', left, '0001')
  await hireFor('Ben', removed, '0002')
  await hireFor('Cleo', market, '0003')

  await client.from('pos_locations').update({ is_active: false }).eq('id', left).throwOnError()
  await client.from('pos_locations').delete().eq('id', removed).throwOnError()
  await hireFor('Dora', left, '0004')
  const { data } = await client.from('team_members').select('location_id').order('pin_code').throwOnError()
  expect(data!.map(({ location_id }) => location_id)).toEqual([null, null, market, null])
})

test('a proposed PIN is free, until there is none left', async () => {
  const account = await signUpOwner()
  const propose = () => account.client.rpc('generate_unique_pin', { p_owner_id: account.userId })
  const members = Array.from({ length: 9999 }, (_, pin) => ({
    preferred_name: 'Ada',
    is_active: pin % 2 === 0,
    pin_code: String(pin).padStart(4, '0'),
  }))
  await account.client.from('team_members').insert(members).throwOnError()
  expect((await propose()).data).toBe('9999')
  await hire(account, '9999')
  expect((await propose()).error).toMatchObject({ code: 'P0001', message: 'No free PIN left' })
})

test('clock events are noted once; only the member of another account is a conflict', async () => {
  const [account, stranger] = await Promise.all([signUpOwner(), signUpOwner()])
  const members = [await hire(account, '0001'), randomUUID(), await hire(stranger, '0001')]
  const events = members.map((team_member_id) => ({
    event_id: randomUUID(),
    clock_session_id: randomUUID(),
    team_member_id,
    location_id: '',
    action: 'clock_in',
    event_time: '2026-01-05T08:00:00+00:00',
    notes: null,
  }))
  const answers = events.map(({ event_id }, index) =>
    index === 2
      ? { event_id, status: 'conflict', conflict_status: 'other_account', error: null }
      : { event_id, status: 'accepted', conflict_status: null, error: null },
  )
  for (const _attempt of [1, 2]) {
    const { data } = await account.client.rpc('sync_clock_events', { p_events: events }).throwOnError()
    expect(data).toEqual(answers)
  }
  const { data: receipts } = await account.client.from('clock_event_sync_receipts').select().throwOnError()
  expect(receipts).toHaveLength(3)
  expect(receipts).toContainEqual(
    expect.objectContaining({ ...events[0], location_id: null, status: 'accepted' }),
  )
})

describe('shifts', () => {
  let account: Account
  let member: string
  let shift: Record<string, unknown>

  beforeAll(async () => {
    account = await signUpOwner()
    member = await hire(account, '0001')
    const row = { name: 'Early', color: '#fff', start_time: '08:00', end_time: '16:00' }
    shift = (await account.client.from('pos_shifts').insert(row).select().single().throwOnError()).data!
  })

  test('a member has one open shift at a time', async () => {
    const { client } = account
    const start = async () =>
      (await client.rpc('start_shift', { p_team_member_id: member, p_shift_id: shift.id }).throwOnError())
        .data
    const open = async () => (await client.rpc('get_active_shift_log', { p_team_member_id: member })).data
    const ids = await Promise.all([start(), start()])
    expect(ids[0]).toBe(ids[1])
    expect(await open()).toMatchObject([
      {
        id: ids[0],
        shift_id: shift.id,
        shift_name: 'Early',
        shift_color: '#fff',
        scheduled_start: '08:00',
        scheduled_end: '16:00',
        status: 'active',
        hours_worked: 0,
      },
    ])

    const ninety = new Date(Date.now() - 90 * 60_000).toISOString()
    await client.from('shift_logs').update({ clock_in_time: ninety }).eq('id', ids[0]).throwOnError()
    await client.rpc('end_shift', { p_shift_log_id: ids[0] }).throwOnError()
    const read = async () => (await client.from('shift_logs').select().eq('id', ids[0]).single()).data
    const closed = await read()
    expect(closed).toMatchObject({ status: 'completed', actual_hours: 1.5 })
    await client.rpc('end_shift', { p_shift_log_id: ids[0] }).throwOnError()
    expect(await read()).toEqual(closed)
    expect(await open()).toEqual([])
    expect(await start()).not.toBe(ids[0])
  })

  test('the shift of today follows the business day of the location', async () => {
    const { client } = account
    const now = Date.now()
    // In this zone it is between noon and 13:00, so that the cut-off decides about the day.
    const offset = 12 - new Date(now).getUTCHours()
    const zone = `Etc/GMT${offset > 0 ? '-' : '+'}${Math.abs(offset)}`
    const dayOf = (time: number) => new Date(time).getUTCDay()
    const today = dayOf(now + offset * 3_600_000)
    const yesterday = (today + 6) % 7
    const at = async (report_day_cutoff: string | null, report_timezone = zone) => {
      const location = { name: 'Main', report_timezone, report_day_cutoff }
      return (await client.from('pos_locations').insert(location).select('id').single().throwOnError()).data!
        .id
    }
    const find = async (p_location_id: string | null) =>
      (
        await client
          .rpc('get_assigned_shift_for_today', { p_team_member_id: member, p_location_id })
          .throwOnError()
      ).data

    const assign = (row: object) =>
      client
        .from('shift_assignments')
        .insert({ team_member_id: member, shift_id: shift.id, effective_from: '2026-01-01', ...row })
        .throwOnError()
    await assign({ effective_from: '2999-01-01' })
    await assign({ is_active: false })
    await assign({ day_of_week: today })
    const found = [{ shift_id: shift.id, shift_name: 'Early', start_time: '08:00', is_overnight: false }]
    expect(await find(await at('04:00'))).toMatchObject(found)
    expect(await find(await at('23:00'))).toEqual([])
    await client
      .from('shift_assignments')
      .update({ day_of_week: yesterday })
      .eq('day_of_week', today)
      .throwOnError()
    expect(await find(await at('23:00'))).toMatchObject(found)
    await assign({ day_of_week: null })
    expect(await find(await at('late', 'Nowhere/Atlantis'))).toMatchObject(found)
    expect(await find(null)).toMatchObject(found)
  })
})
