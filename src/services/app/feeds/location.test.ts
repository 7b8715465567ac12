import { signInToShop } from '@test/shop'
import { until } from '@test/until'

import { alertQueue } from '@/services/platform/device/alert-queue'
import { supabase } from '@/services/platform/supabase'

import { followLocation } from './location'

afterAll(() => supabase.realtime.disconnect())

test('a register whose location is deleted on another one says so', async () => {
  const { userId, locationId, client, add } = await signInToShop()
  await add('pos_locations', { name: 'Market' })
  const requests = jest.spyOn(globalThis, 'fetch')
  const stop = followLocation(userId, locationId)
  await until(async () =>
    requests.mock.calls.some(([url]) => String(url).includes('/pos_locations?select=id&')),
  )
  expect(alertQueue.getState().alerts).toEqual([])

  await client.from('pos_locations').update({ is_active: false }).eq('id', locationId).throwOnError()
  await until(async () => alertQueue.getState().alerts.length > 0)
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'Location Deleted' }])
  stop()
})
