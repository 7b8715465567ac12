import { renderHook, waitFor } from '@testing-library/react-native'

import { signInToShop } from '@test/shop'

import { useBackgroundDuties } from './useBackgroundDuties'

test('a register that is ready enters itself among the devices, with its location', async () => {
  const { userId, locationId, read } = await signInToShop()
  renderHook(() => useBackgroundDuties({ userId, isOnline: true, initState: 'ready' }))
  await waitFor(async () => expect(await read('pos_devices')).toMatchObject([{ location_id: locationId }]), {
    timeout: 25_000,
  })
})
