import { act, screen, waitFor } from '@testing-library/react-native'
import { Text } from 'react-native'

import { backend } from '@test/backend'
import { press, renderScreen } from '@test/render-screen'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'

import { teamService } from '@/services/domain/team-service'
import { deviceEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useTeamStore } from '@/store/useTeamStore'

import { LocationSwitchHandler } from './LocationSwitchHandler'

let shop: Shop
let harbour: string
const ended = jest.fn()
deviceEvents.on('location_switch_complete', ended)
const store = useLocationStore.getState

const failCatalog = (status: number | 'hang') =>
  fetch(`${backend.url}/test/faults`, {
    method: 'POST',
    body: JSON.stringify({ user: shop.userId, path: '/rest/v1/pos_items', status, times: 1000 }),
  })
const mend = () => fetch(`${backend.url}/test/faults?user=${shop.userId}`, { method: 'DELETE' })

async function switchToHarbour() {
  await renderScreen(
    <LocationSwitchHandler>
      <Text>Selling</Text>
    </LocationSwitchHandler>,
  )
  await act(() => store().switchLocation(harbour))
  expect(screen.queryAllByText('Selling').length).toBe(0)
}

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  harbour = await shop.add('pos_locations', { name: 'Harbour' })
  await store().loadLocations(shop.userId)
  ended.mockClear()
})
afterEach(() => jest.restoreAllMocks())

test('whoever works at this register is clocked out, a colleague at another one stays', async () => {
  const colleague = await hire('cashier')
  const place = { location_id: shop.locationId, clock_in_time: new Date().toISOString() }
  await shop.add('clock_sessions', { team_member_id: colleague.id, ...place })
  const { id } = await workAs('manager')
  const isAtWork = async (team_member_id: string) =>
    (await shop.read('clock_sessions', { team_member_id }))![0]?.is_active
  await waitFor(async () => expect(await isAtWork(id)).toBe(true))
  await switchToHarbour()
  await screen.findByText('Selling')
  expect([await isAtWork(id), await isAtWork(colleague.id)]).toEqual([false, true])
  expect(usePOSDataStore.getState().isInitialDataLoaded).toBe(true)
})

test('a location where nobody was hired opens only to a PIN', async () => {
  const { id } = await workAs('manager')
  const move = { location_id: shop.locationId }
  await shop.client.from('team_members').update(move).eq('id', id).throwOnError()
  await teamService.getTeamMembers()
  await switchToHarbour()
  await screen.findByText('Selling')
  expect(useTeamStore.getState()).toMatchObject({ currentTeamMember: null, sessionReadiness: 'ready' })
  expect(useTeamStore.getState().isClockGateLocked()).toBe(true)
})

test('without a location to return to, a failed load waits for a retry', async () => {
  store().setCurrentLocation(null)
  await failCatalog(403)
  await switchToHarbour()
  await screen.findByText('Failed to load data')
  expect(ended).not.toHaveBeenCalled()
  await mend()
  await press('Retry')
  await screen.findByText('Selling')
  expect(ended.mock.calls).toEqual([[{ locationId: harbour, success: true }]])
})

test('a sign-out beneath the cover ends the switch, and leaves no location of the account behind', async () => {
  await failCatalog('hang')
  await switchToHarbour()
  await act(() => supabase.auth.signOut())
  await screen.findByText('Selling')
  expect(ended.mock.calls).toEqual([[{ locationId: harbour, success: false }]])
  expect(store()).toMatchObject({ currentLocation: null, isSwitchingLocation: false })
})
