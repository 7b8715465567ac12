import { signInToShop } from '@test/shop'
import { until } from '@test/until'

import { alertQueue } from '@/services/platform/device/alert-queue'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'

import { followLocation } from './location'

afterAll(() => supabase.realtime.disconnect())

test('a register takes the new name of its location, and says so when it is deleted on another one', async () => {
  const { userId, locationId, client, add } = await signInToShop()
  await add('pos_locations', { name: 'Market' })
  const stop = followLocation(userId, locationId)
  const held = () => useLocationStore.getState()
  await until(async () => held().locations.length === 2)
  const moved = { name: 'Olive Grill', address_line_1: 'Ocean Road 4', phone: '+255754000111' }
  await client.from('pos_locations').update(moved).eq('id', locationId).throwOnError()
  await until(async () => held().currentLocation?.name === moved.name)
  expect(held().currentLocation).toMatchObject(moved)
  expect(alertQueue.getState().alerts).toEqual([])

  await client.from('pos_locations').update({ is_active: false }).eq('id', locationId).throwOnError()
  await until(async () => alertQueue.getState().alerts.length > 0)
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'Location Deleted' }])

  await client.from('pos_locations').update({ name: 'Old Market' }).eq('name', 'Market').throwOnError()
  await until(async () => held().locations[0]?.name === 'Old Market')
  expect(alertQueue.getState().alerts).toHaveLength(1)
  stop()
})
