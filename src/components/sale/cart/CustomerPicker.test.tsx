import { act, screen } from '@testing-library/react-native'

import { goOffline, goOnline } from '@test/owner-session'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { getCustomers } from '@/services/domain/customer-service'
import { queryClient } from '@/services/platform/query-client'

import { CustomerPicker } from './CustomerPicker'

afterEach(() => act(goOnline))

/** As after a start without a connection. */
async function openOffline(onPick = jest.fn()) {
  queryClient.removeQueries({ queryKey: ['customers'] })
  goOffline()
  await renderScreen(<CustomerPicker onBack={jest.fn()} onAdd={jest.fn()} onPick={onPick} />)
}

test('offline it offers the customers that this device has seen', async () => {
  const shop = await signInToShop()
  const id = await shop.add('customers', { first_name: 'Neema', location_id: shop.locationId })
  await getCustomers()
  const onPick = jest.fn()
  await openOffline(onPick)
  await press('Neema')
  expect(onPick).toHaveBeenCalledWith(expect.objectContaining({ id }))
})

test('offline without any it does not say that there are none', async () => {
  await signInToShop()
  await openOffline()
  await screen.findByText('You are offline')
  expect(screen.queryByText('No customers found')).toBeNull()
})
