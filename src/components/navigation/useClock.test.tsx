import { waitFor } from '@testing-library/react-native'
import { Text } from 'react-native'

import { renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'

import { teamService } from '@/services/domain/team-service'
import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'

import { usePendingClockCount } from './useClock'

afterEach(() => jest.restoreAllMocks())
afterAll(() => supabase.realtime.disconnect())

const Register = () => <Text>{usePendingClockCount()}</Text>

const lines = [
  { line: 'a good line', answersAfterMs: 0 },
  { line: 'a slow one', answersAfterMs: 1000 },
]

test.each(lines)('over $line, whoever clocks out at another register leaves this one too', async (line) => {
  const shop = await signInToShop()
  await workAs('cashier')
  const id = useTeamStore.getState().currentSession!.id
  await teamService.syncOfflineClockSessions()
  await renderScreen(<Register />)
  const send = globalThis.fetch
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    await new Promise((resolve) => setTimeout(resolve, line.answersAfterMs))
    return send(...request)
  })
  const closed = { is_active: false, clock_out_time: new Date().toISOString(), total_hours: 0 }
  await shop.client.from('clock_sessions').update(closed).eq('id', id).throwOnError()
  await waitFor(() => expect(useTeamStore.getState().isClockGateLocked()).toBe(true))
  expect(useTeamStore.getState()).toMatchObject({ currentSession: null, currentTeamMember: null })
})
