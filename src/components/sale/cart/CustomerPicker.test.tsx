import { act, screen } from '@testing-library/react-native'

import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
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

test('offline it does not say that a customer has no card whom this device has never seen', async () => {
  const shop = await signInToShop()
  const location_id = shop.locationId
  await shop.add('customers', { first_name: 'Neema', location_id })
  await getCustomers()
  await shop.add('customers', { first_name: 'Rehema', location_id })
  await openOffline()
  await fill('Search customers', 'Rehema')
  await screen.findByText(/^You are offline: only customers whom this register has listed/)
})

test('offline without any it does not say that there are none', async () => {
  await signInToShop()
  await openOffline()
  await screen.findByText('You are offline')
  expect(screen.queryByText('No customers found')).toBeNull()
})

test('a regular is found although later visitors fill the first page', async () => {
  const shop = await signInToShop()
  const location_id = shop.locationId
  const regular = { first_name: 'Neema', last_name: 'Joseph', last_visited: '2026-01-01T08:00:00Z' }
  const phone_number = '+255 710002409'
  await shop.add('customers', { ...regular, phone_number, location_id })
  for (let count = 0; count < 21; count++)
    await shop.add('customers', {
      first_name: `Visitor ${count}`,
      last_visited: '2026-01-02T08:00:00Z',
      location_id,
    })
  await renderScreen(<CustomerPicker onBack={jest.fn()} onAdd={jest.fn()} onPick={jest.fn()} />)
  await screen.findByText('Visitor 20')
  for (const typed of ['neema jo', '0710002409']) {
    await fill('Search customers', typed)
    expect(await screen.findByText('Neema Joseph')).toBeTruthy()
  }
})
