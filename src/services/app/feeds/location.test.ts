import { signInToShop } from '@test/shop'
import { until } from '@test/until'

import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'

import { followLocation } from './location'

afterAll(() => supabase.realtime.disconnect())

test('a register takes the new name of its location, and hears when it is deleted on another one', async () => {
  const { userId, locationId, client, add } = await signInToShop()
  await add('pos_locations', { name: 'Market' })
  const stop = followLocation(userId, locationId)
  const store = () => useLocationStore.getState()
  await until(async () => store().locations.length === 2)
  const moved = { name: 'Olive Grill', address_line_1: 'Ocean Road 4', phone: '+255754000111' }
  await client.from('pos_locations').update(moved).eq('id', locationId).throwOnError()
  await until(async () => store().currentLocation?.name === moved.name)
  expect(store().currentLocation).toMatchObject(moved)

  await client.from('pos_locations').update({ is_active: false }).eq('id', locationId).throwOnError()
  await until(async () => store().locations.length === 1)
  expect(store()).toMatchObject({ currentLocation: moved, locations: [{ name: 'Market' }] })
  stop()
})
