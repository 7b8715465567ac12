import { hire, signInToShop } from '@test/shop'
import { until } from '@test/until'

import { getItemIdsWithModifiers } from '@/services/domain/modifier-service'
import { createModifierGroup } from '@/services/domain/modifier-service/changes'
import { getProfile } from '@/services/domain/profile-service'
import { createTax, getTaxes } from '@/services/domain/tax-service'
import { teamService } from '@/services/domain/team-service'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { getCurrentUserId } from '@/services/platform/database/records'
import { clearUserScopedKeys } from '@/services/platform/kv-storage'

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
})
afterEach(() => jest.restoreAllMocks())

/** How often the table was read meanwhile. */
async function countReads(table: string, work: () => Promise<unknown>) {
  const requests = jest.spyOn(globalThis, 'fetch')
  await work()
  const count = requests.mock.calls.filter(([url]) => String(url).includes(`/${table}?select`)).length
  requests.mockRestore()
  return count
}

test.each([
  {
    table: 'job_roles',
    read: () => teamService.getJobRoles(),
    lose: 'DELETE FROM offline_job_roles WHERE rowid = 1',
    change: { level: 33 },
  },
  {
    table: 'profiles',
    read: async () => getProfile(await getCurrentUserId()),
    lose: "UPDATE profiles SET business_name = 'Old'",
    change: { business_name: 'Harbour Store' },
  },
  {
    table: 'pos_taxes',
    read: () => getTaxes(),
    lose: 'DELETE FROM pos_taxes',
    change: { rate: 16 },
  },
  {
    table: 'team_members',
    read: () => teamService.getTeamMembers(),
    lose: "UPDATE offline_team_members SET is_active = 0 WHERE preferred_name LIKE 'Baraka%'",
    change: { preferred_name: 'Baraka M.' },
  },
  {
    table: 'pos_modifier_groups',
    read: getItemIdsWithModifiers,
    lose: 'UPDATE pos_modifier_options SET price = 1',
    change: { name: 'Sauce' },
  },
] as const)('$table travel when one has changed or its copy has, and only then', async (list) => {
  const { client } = await signInToShop()
  await hire('cashier', 'Baraka')
  await createModifierGroup({ name: 'Milk', options: [{ name: 'Oat', price: 50 }, { name: 'Soy' }] })
  await createTax({ name: 'VAT', rate: 18, applyToAll: true, collectionMethod: 'inclusive' })
  const { table, read } = list
  await read()
  const before = await read()
  expect(await countReads(table, async () => expect(await read()).toEqual(before))).toBe(0)

  const { data } = await client
    .from(table)
    .select('id')
    .order('created_at', { ascending: false })
    .throwOnError()
  await client
    .from(table)
    .update(list.change as never)
    .eq('id', data[0]!.id)
    .throwOnError()
  expect(await countReads(table, read)).toBe(1)
  expect(await countReads(table, read)).toBe(0)

  await safeExecuteQuery(list.lose)
  expect(await countReads(table, read)).toBe(1)
  clearUserScopedKeys()
  expect(await countReads(table, read)).toBe(1)
})

test('a late answer brings nobody back who has been dismissed since it was asked for', async () => {
  const { client } = await signInToShop()
  const baraka = await hire('cashier', 'Baraka')
  const change = (fields: object) =>
    client.from('team_members').update(fields).eq('id', baraka.id).throwOnError()
  await change({ preferred_name: 'Baraka M.' })
  const { fetch } = globalThis
  let answer = () => {}
  const isLate = new Promise<void>((resolve) => (answer = resolve))
  let isWaiting = false
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const response = await fetch(...request)
    if (isWaiting || !String(request[0]).includes('/team_members?select')) return response
    isWaiting = true
    await isLate
    return response
  })
  const early = teamService.getTeamMembers()
  await until(async () => isWaiting)
  await change({ is_active: false })
  await teamService.getTeamMembers()
  answer()
  await early
  expect(await teamSyncService.getCachedTeamMemberByPin(baraka.pin_code)).toBeNull()
})

test('a late answer to another question brings no old PIN back for good', async () => {
  const { client } = await signInToShop()
  const baraka = await hire('cashier', 'Baraka')
  const before = await teamService.getTeamMembers()
  await client.from('team_members').update({ pin_code: '8642' }).eq('id', baraka.id).throwOnError()
  await teamService.getTeamMembers()
  await teamSyncService.replaceTeamMembers(before)
  await teamService.getTeamMembers()
  expect(await teamSyncService.getCachedTeamMemberByPin(baraka.pin_code)).toBeNull()
  expect(await teamSyncService.getCachedTeamMemberByPin('8642')).toMatchObject({ id: baraka.id })
})
