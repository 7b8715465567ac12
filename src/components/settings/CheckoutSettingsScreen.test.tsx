import { anItem, aVariation } from '@test/catalog'
import { answerAlert } from '@test/notices'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { act, screen } from '@testing-library/react-native'

import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'

import { CheckoutSettingsScreen } from './CheckoutSettingsScreen'

test('the sale that was refused for its stock goes through once it is allowed', async () => {
  await signInToShop()
  const { cart } = await renderScreen(<CheckoutSettingsScreen />)
  const soldOut = anItem({
    track_stock: true,
    variations: [aVariation({ track_stock: true, stock_quantity: 0 })],
  })
  act(() => void cart.getState().addItem(soldOut))
  expect(cart.getState().items).toHaveLength(0)

  await press('Sell out-of-stock items', 'switch')
  act(() => void cart.getState().addItem(soldOut))
  expect(cart.getState().items).toHaveLength(1)
})

test('the rows count what is active, and lead to it', async () => {
  const shop = await signInToShop()
  for (const [name, is_active] of [
    ['VAT', true],
    ['Old levy', false],
  ] as const) {
    await shop.add('pos_taxes', { name, is_active, rate: 18, location_id: shop.locationId })
  }
  const { router } = await renderScreen(<CheckoutSettingsScreen />)
  await screen.findByText(
    /^Sales taxes, tables and floors hold for this location\. .* only to this device\.$/,
  )
  await press('Sales taxes, 1 Active')
  await press('Tables & Floors, Manage')
  const { getTotalEnabledCount, togglePaymentMethod } = usePaymentPreferencesStore.getState()
  const count = getTotalEnabledCount()
  act(() => void togglePaymentMethod('cash'))
  await press(`Payment types, ${count - 1} Active`)
  expect(router.push.mock.calls.flat()).toEqual([
    '/(auth)/(modals)/taxes',
    '/(auth)/(features)/table-management',
    '/(auth)/(modals)/payment-settings',
  ])
})

test('a shop without taxes or tables, seen by one who may only read the settings', async () => {
  await signInToShop({ business_type: 'Retail' })
  await workAs({ settings: { read: true } })
  await renderScreen(<CheckoutSettingsScreen />)
  await screen.findByRole('button', { name: 'Sales taxes, Off' })
  expect(screen.queryByText('Tables & Floors')).toBeNull()

  await press('Owner checkout', 'switch')
  expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
  expect(screen.getByRole('switch', { name: 'Owner checkout' })).toBeChecked()
})
