/*
 * Checks the copies of staff, roles and shifts through teamSyncService: the tests cache records,
 * read them back by location, id or PIN, and look into the tables directly where the service hides
 * something, as with the PIN. The last one fills a backend account and pulls it. The local tables
 * outlive a test, so they are emptied before each one; the expected lengths and whole lists rely
 * on that.
 */
import { goOnline, signInNewOwner } from '@test/owner-session'
import { aMember, aRole, theOwner } from '@test/team'

import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { teamSyncService } from './team-sync-service'

const harbour = randomUUID()
const market = randomUUID()

beforeEach(async () => {
  for (const table of ['job_roles', 'team_members', 'shifts'])
    await safeExecuteQuery(`DELETE FROM offline_${table}`)
})
afterEach(goOnline)

/**
 * A miss is null in the service; the optional chaining turns it into undefined, which the tests
 * expect.
 */
const findByPin = async (pin: string, locationId?: string) =>
  (await teamSyncService.getCachedTeamMemberByPin(pin, locationId))?.preferred_name

describe('who works at the harbour', () => {
  const ownerRole = aRole({ name: 'Owner' })
  const staff = [
    { why: 'bound to it', member: aMember({ location_id: harbour }), isIn: true },
    { why: 'bound to none', member: aMember(), isIn: true },
    { why: 'bound to another', member: aMember({ location_id: market }), isIn: false },
    { why: 'the owner, bound to another', member: theOwner({ location_id: market }), isIn: true },
    {
      why: 'the owner by role, bound to another',
      member: aMember({ location_id: market, job_role_id: ownerRole.id }),
      isIn: true,
    },
    { why: 'has left', member: aMember({ is_active: false }), isIn: false },
  ].map((row, index) => ({
    ...row,
    member: { ...row.member, preferred_name: row.why, pin_code: `100${index}` },
  }))

  test.each(staff)('$why: $isIn', async ({ why, member, isIn }) => {
    // Reading finds a member's role by job_role_id among the cached roles, so the role has to be
    // there for the owner by role to be recognised.
    await teamSyncService.cacheJobRoles([ownerRole])
    await teamSyncService.cacheTeamMembers([member])
    expect(await findByPin(member.pin_code, harbour)).toBe(isIn ? why : undefined)
    expect(await teamSyncService.getCachedTeamMembers(harbour)).toHaveLength(isIn ? 1 : 0)
    // Without a location a binding to the market shuts nobody out, and is_active decides. The
    // lookup by id below finds even the one who has left.
    expect(await teamSyncService.getCachedTeamMembers()).toHaveLength(member.is_active ? 1 : 0)
    expect(await teamSyncService.getCachedTeamMemberById(member.id)).toMatchObject({
      is_active: member.is_active,
    })
  })
})

test('no copy tells a PIN', async () => {
  await teamSyncService.cacheTeamMembers([aMember({ pin_code: '4711' })])
  const stored = await executeSelectQuery('SELECT preferred_name, pin_code FROM offline_team_members')
  expect(stored).toEqual([{ preferred_name: 'Ada', pin_code: expect.not.stringContaining('4711') }])
  // The hash stays in the table and the reader blanks it, yet the lookup still finds Ada because
  // it hashes the PIN it is given and compares hashes.
  expect((await teamSyncService.getCachedTeamMembers())[0]?.pin_code).toBe('')
  expect(await findByPin('4711')).toBe('Ada')
})

test('a PIN opens the register to its newest holder alone', async () => {
  // The lookup takes the first match by created_at, newest first. With this late date Gone would
  // win over New if the old copy were still there, so the result proves that it was deleted.
  const gone = aMember({ preferred_name: 'Gone', pin_code: '1111', created_at: '2099-01-01T00:00:00Z' })
  await teamSyncService.cacheTeamMembers([gone, aMember({ preferred_name: 'Ben', pin_code: '2222' })])
  await teamSyncService.cacheTeamMembers([aMember({ preferred_name: 'New', pin_code: '1111' })])
  expect([await findByPin('1111'), await findByPin('2222')]).toEqual(['New', 'Ben'])
  expect(await teamSyncService.getCachedTeamMemberById(gone.id)).toBeNull()
  await teamSyncService.removeCachedTeamMemberByPin('1111')
  expect([await findByPin('1111'), await findByPin('2222')]).toEqual([undefined, 'Ben'])
})

test('a record without account and PIN leaves the owner what they are', async () => {
  const owner = theOwner({ pin_code: '9990' })
  await teamSyncService.cacheTeamMembers([owner])
  // The new name shows that the record was written, while the account and the hash come from the
  // earlier copy with the same id.
  await teamSyncService.cacheTeamMembers([{ ...owner, user_id: null, pin_code: '', preferred_name: 'Liv' }])
  expect(await findByPin('9990')).toBe('Liv')
  expect(await teamSyncService.getCachedTeamMemberById(owner.id)).toMatchObject({ user_id: owner.user_id })
})

test('roles come back by rank, and one broken text takes no rights from the others', async () => {
  const permissions = { pos: { read: true } }
  const [staff, boss, broken] = [
    aRole({ name: 'Staff', level: 20, permissions }),
    aRole({ name: 'Boss', level: 90, permissions }),
    aRole({ name: 'Broken', level: 50, permissions }),
  ]
  await teamSyncService.cacheJobRoles([staff, boss, broken])
  // Goes past the service to leave text that is no JSON. The role keeps its place between 90 and
  // 20 and gets empty permissions.
  await safeExecuteQuery(`UPDATE offline_job_roles SET permissions = '{' WHERE id = ?`, [broken.id])
  expect(await teamSyncService.getCachedJobRoles()).toEqual([boss, { ...broken, permissions: {} }, staff])
})

test('a full sync brings the staff of the owner to the device', async () => {
  const ownerId = await signInNewOwner()
  const role = aRole({ business_owner_id: ownerId })
  const { job_role: _, ...ada } = aMember({ business_owner_id: ownerId, job_role_id: role.id })
  await supabase.from('job_roles').insert(role).throwOnError()
  await supabase.from('team_members').insert(ada).throwOnError()
  const day = { is_overnight: false, is_active: true, location_id: null }
  const shifts = [
    { ...day, name: 'Late', is_overnight: true },
    { ...day, name: 'Early' },
    { ...day, name: 'Closed', is_active: false },
  ]
  await supabase.from('pos_shifts').insert(shifts).throwOnError()
  // One role, one member and two shifts make 4: the inactive shift is not pulled. Nothing waits to
  // be sent, hence 0.
  expect(await teamSyncService.fullSync()).toEqual({ pulled: 4, pushed: 0 })
  expect(await teamSyncService.getCachedTeamMembers()).toMatchObject([
    { id: ada.id, job_role: { name: role.name } },
  ])
  // Late was inserted first but comes second. Both are bound to no location, so the harbour gets
  // them.
  expect(await teamSyncService.getCachedShifts(harbour)).toMatchObject([
    { name: 'Early', business_owner_id: ownerId, is_overnight: false, is_active: true },
    { name: 'Late', is_overnight: true, is_active: true },
  ])
})
