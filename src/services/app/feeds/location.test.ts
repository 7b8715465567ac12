import { signInToShop } from '@test/shop'
import { until } from '@test/until'

import { LocationService } from '@/services/domain/location-service'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { supabase } from '@/services/platform/supabase'

import { followLocation } from './location'

afterAll(() => supabase.realtime.disconnect())

test('a register whose location is deleted on another one says so', async () => {
  const { userId, locationId, client, add } = await signInToShop()
  await add('pos_locations', { name: 'Market' })
  const reads = jest.spyOn(LocationService, 'getLocations')
  const stop = followLocation(userId, locationId)
  await until(async () => reads.mock.calls.length > 0)
  expect(alertQueue.getState().alerts).toEqual([])

  await client.from('pos_locations').update({ is_active: false }).eq('id', locationId).throwOnError()
  await until(async () => alertQueue.getState().alerts.length > 0)
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'Location Deleted' }])
  stop()
})
