import { waitFor } from '@testing-library/react-native'
import { Text } from 'react-native'

import { renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'

import { teamService } from '@/services/domain/team-service'
import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'

import { usePendingClockCount } from './useClock'

afterAll(() => supabase.realtime.disconnect())

const Register = () => <Text>{usePendingClockCount()}</Text>

test('whoever is clocked out at another register leaves this one too: further hours would be lost', async () => {
  const shop = await signInToShop()
  await workAs('cashier')
  const id = useTeamStore.getState().currentSession!.id
  await teamService.syncOfflineClockSessions()
  await renderScreen(<Register />)
  const closed = { is_active: false, clock_out_time: new Date().toISOString(), total_hours: 0 }
  await shop.client.from('clock_sessions').update(closed).eq('id', id).throwOnError()
  await waitFor(() => expect(useTeamStore.getState().isClockGateLocked()).toBe(true))
  expect(useTeamStore.getState()).toMatchObject({ currentSession: null, currentTeamMember: null })
})

test('rights that a member loses at another register are lost here too, and a dismissed one leaves', async () => {
  const shop = await signInToShop()
  const { id } = await workAs({ reports: { read: true } })
  const { hasPermission } = useTeamStore.getState()
  await renderScreen(<Register />)
  expect(hasPermission('reports', 'read')).toBe(true)
  const change = (row: object) => shop.client.from('team_members').update(row).eq('id', id).throwOnError()
  await change({ job_role_id: await shop.add('job_roles', { name: 'Porter', permissions: {} }) })
  await waitFor(() => expect(hasPermission('reports', 'read')).toBe(false))
  expect(useTeamStore.getState().isClockGateLocked()).toBe(false)
  await change({ is_active: false })
  await waitFor(() => expect(useTeamStore.getState().isClockGateLocked()).toBe(true))
})
