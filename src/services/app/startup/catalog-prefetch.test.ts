import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import type { Location } from '@/types/location'

import { prefetchDataForOfflineUse } from './catalog-prefetch'

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(() => {
  jest.restoreAllMocks()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
})

const readNames = async () =>
  (await executeSelectQuery<{ name: string }>('SELECT name FROM pos_items WHERE is_active = 1')).map(
    ({ name }) => name,
  )

test('the catalog comes to this device, if there is a network and a current location', async () => {
  const { email, password, userId } = await signUpOwner()
  await supabase.auth.signInWithPassword({ email, password })
  const place = await supabase.from('pos_locations').insert({ name: 'Shop' }).select().single()
  const item = { name: 'Soda', location_id: place.data!.id }
  const { data } = await supabase.from('pos_items').insert(item).select().single()
  await supabase.from('pos_variations').insert({ item_id: data!.id })

  expect(await prefetchDataForOfflineUse(userId)).toBe(false)

  useLocationStore.setState({ currentLocation: { id: place.data!.id } as Location })
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  expect(await prefetchDataForOfflineUse(userId)).toBe(false)
  expect(await readNames()).toEqual([])

  reportNetworkState({ isConnected: true, isInternetReachable: true })
  expect(await prefetchDataForOfflineUse(userId)).toBe(true)
  expect(await readNames()).toEqual(['Soda'])
})
