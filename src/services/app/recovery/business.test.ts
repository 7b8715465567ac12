import { hire, signInToShop, workAs } from '@test/shop'
import { until } from '@test/until'

import { teamService } from '@/services/domain/team-service'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { queryClient } from '@/services/platform/query-client'
import { useAppStore } from '@/store/useAppStore'
import { useTeamStore } from '@/store/useTeamStore'

import { refreshBusiness } from './business'
import { refreshData } from './refresh'

const team = useTeamStore.getState
const findByPin = teamSyncService.getCachedTeamMemberByPin

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
})
afterAll(() => queryClient.clear())

test('what the owner changes at another register arrives with the next refresh', async () => {
  const { client, userId } = await signInToShop()
  const dismissed = await hire('cashier', 'Baraka')
  const { job_role_id } = await workAs({ pos: { read: true }, reports: { read: true } })
  expect(team().hasPermission('reports', 'read')).toBe(true)
  expect(await findByPin(dismissed.pin_code)).not.toBeNull()

  const permissions = { pos: { read: true }, reports: { read: false } }
  await client.from('job_roles').update({ permissions }).eq('id', job_role_id).throwOnError()
  await client.from('team_members').update({ is_active: false }).eq('id', dismissed.id).throwOnError()
  await client.from('profiles').update({ country_id: 'KE' }).eq('id', userId).throwOnError()
  await refreshData('startup-swr', userId)

  await until(async () => !team().hasPermission('reports', 'read'))
  await until(async () => useAppStore.getState().currencyCode === 'KES')
  expect(await findByPin(dismissed.pin_code)).toBeNull()
})

test('whoever is dismissed while the staff are read is out with the refresh that follows', async () => {
  const { client, userId } = await signInToShop()
  const baraka = await hire('cashier', 'Baraka')
  const { getTeamMembers } = teamService
  let endRead = () => {}
  const released = new Promise<void>((resolve) => (endRead = resolve))
  const reads = jest.spyOn(teamService, 'getTeamMembers').mockImplementationOnce(async (...args) => {
    const members = await getTeamMembers(...args)
    await released
    return members
  })
  const early = refreshBusiness(userId)
  await until(async () => reads.mock.calls.length === 1 && (await findByPin(baraka.pin_code)) !== null)
  await client.from('team_members').update({ is_active: false }).eq('id', baraka.id).throwOnError()
  const late = refreshBusiness(userId)
  endRead()
  await Promise.all([early, late])
  expect(await findByPin(baraka.pin_code)).toBeNull()
})

test.each(['this', 'another'])('the first member, hired at %s location, closes this register', async (at) => {
  const { add, read, userId, locationId } = await signInToShop()
  const location_id = at === 'this' ? locationId : await add('pos_locations', { name: 'Harbour' })
  const [owner] = await read('team_members')
  const pin_code = owner.pin_code === '4711' ? '4712' : '4711'
  await add('team_members', { preferred_name: 'Ada', pin_code, location_id, business_owner_id: userId })
  expect(team().isClockGateLocked()).toBe(false)
  await refreshBusiness(userId)
  expect(team().isClockGateLocked()).toBe(true)
  expect(await findByPin(pin_code, location_id)).toMatchObject({ preferred_name: 'Ada' })
})
