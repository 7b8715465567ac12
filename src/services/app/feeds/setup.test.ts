import { hire, signInToShop, workAs } from '@test/shop'
import { until } from '@test/until'

import { getTablesWithStatus } from '@/services/domain/table-service/tables'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { TableWithStatus } from '@/types/table'
import { pause } from '@/utils/time'

import { followSetup } from './setup'

afterAll(async () => {
  queryClient.clear()
  await supabase.realtime.disconnect()
})

test('a register that stands open gives the rights, and keeps the staff, that the owner sets elsewhere', async () => {
  const { add, client, userId, locationId } = await signInToShop()
  const baraka = await hire('cashier', 'Baraka')
  const { id, job_role_id } = await workAs({ pos: { read: true }, reports: { read: true } })
  const { hasPermission, isClockGateLocked } = useTeamStore.getState()
  const change = (table: string, row: object, of: string | null) =>
    client.from(table).update(row).eq('id', of).throwOnError()
  const stop = followSetup(userId, locationId)

  await change('team_members', { is_active: false }, baraka.id)
  await until(async () => !(await teamSyncService.getCachedTeamMemberByPin(baraka.pin_code)))
  expect(hasPermission('reports', 'read')).toBe(true)
  await change('job_roles', { permissions: { pos: { read: true } } }, job_role_id)
  await until(async () => !hasPermission('reports', 'read'))
  await change(
    'team_members',
    { job_role_id: await add('job_roles', { name: 'Porter', permissions: {} }) },
    id,
  )
  await until(async () => !hasPermission('pos', 'read'))
  expect(isClockGateLocked()).toBe(false)
  await change('team_members', { is_active: false }, id)
  await until(async () => isClockGateLocked())
  stop()
})

test('whoever is deleted elsewhere while at work leaves the register', async () => {
  const { client, userId, locationId } = await signInToShop()
  await hire('cashier', 'Baraka')
  const { id } = await workAs('manager')
  const { isClockGateLocked } = useTeamStore.getState()
  const stop = followSetup(userId, locationId)
  expect(isClockGateLocked()).toBe(false)
  await client.from('team_members').delete().eq('id', id).throwOnError()
  await until(async () => isClockGateLocked())
  stop()
})

test('the tables are at hand when the network goes, as they were last laid out elsewhere', async () => {
  const { add, client, userId, locationId } = await signInToShop()
  const table = await add('pos_tables', { name: 'Window', location_id: locationId })
  const readCopies = () =>
    executeSelectQuery<{ name: string }>('SELECT name FROM pos_tables WHERE is_active = 1')
  const stop = followSetup(userId, locationId)
  await until(async () => (await readCopies()).length === 1)
  await client.from('pos_tables').update({ name: 'Terrace' }).eq('id', table).throwOnError()
  await until(async () => (await readCopies())[0]?.name === 'Terrace')
  await client.from('pos_tables').update({ is_active: false }).eq('id', table).throwOnError()
  await until(async () => (await readCopies()).length === 0)
  stop()
})

test('over a slow line, the next order finds the tables as they were last laid out elsewhere', async () => {
  const { add, client, userId, locationId } = await signInToShop()
  const table = await add('pos_tables', { name: 'Window', location_id: locationId })
  const key = queryKeys.tables.withStatus(locationId)
  queryClient.setQueryData(key, await getTablesWithStatus(locationId))
  const { fetch } = globalThis
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    const answer = await fetch(address, request)
    // Longer than a cashier waits for a list.
    if (request?.method === 'GET' && String(address).includes('/pos_tables')) await pause(2500)
    return answer
  })
  const stop = followSetup(userId, locationId)
  await client.from('pos_tables').update({ name: 'Terrace' }).eq('id', table).throwOnError()
  await until(async () => queryClient.getQueryData<TableWithStatus[]>(key)?.[0]?.name === 'Terrace')
  stop()
  jest.restoreAllMocks()
})

test('a register that stands open locks itself once the owner wants that, and no longer than that', async () => {
  const { client, userId, locationId } = await signInToShop()
  const isLocking = async () => usePosRuntimePolicyStore.getState().policy.enabled
  const want = (enabled: boolean) =>
    client.from('location_pos_policies').upsert({ location_id: locationId, enabled }).throwOnError()
  const stop = followSetup(userId, locationId)
  // The first may come with the read at the start; the others can only come by the feed.
  for (const enabled of [true, false, true]) {
    await want(enabled)
    await until(async () => (await isLocking()) === enabled)
  }
  expect(usePosRuntimePolicyStore.getState().decision.mode).toBe('online-verified')
  stop()
})
