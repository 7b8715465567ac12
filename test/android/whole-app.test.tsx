/*
 * Follows one cash sale from the first start to the backend: sign in, sell a soda, and then
 * compare the stock and the payment that were recorded. It ends with a system alert, and with the
 * check that nothing was logged as a warning on the way.
 */
import { act, screen, waitFor } from '@testing-library/react-native'
import { Alert } from 'react-native'

import { showAlert } from '@/services/platform/device/alert'
import { press, TABLET } from '@test/render-screen'
import { foundShop } from '@test/shop'

import { collectWarnings, signIn, startApp } from './app'

test('from the first start through the sign-in to a cash sale, without a warning', async () => {
  const warnings = collectWarnings()
  const shop = await foundShop()
  const { locationId: location_id, add, read } = shop
  const stocked = { price: 1000, stock_quantity: 10, location_id }
  const item_id = await add('pos_items', { name: 'Soda', ...stocked })
  await add('pos_variations', { item_id, is_default: true, ...stocked })

  startApp(TABLET)
  await signIn(shop)

  await press(/^Soda, /)
  await press('Charge TZS 1,000.00')
  await press('Cash')
  await screen.findByText('Payment Successful')
  await press('New Sale')
  await screen.findByRole('button', { name: /^Soda, / })
  // No button to charge the old amount is left, so the new sale has begun with an empty cart.
  expect(screen.queryByRole('button', { name: 'Charge TZS 1,000.00' })).toBeNull()

  // The screen can show success before the sale has reached the backend, hence the wait. One soda
  // of ten is sold, which leaves 9.
  await waitFor(async () => expect(await read('pos_variations')).toMatchObject([{ stock_quantity: 9 }]))
  expect(await read('payments')).toMatchObject([
    { amount: 1000, payment_method: 'cash', payment_status: 'completed' },
  ])

  // An alert is the system's own, and not the browser's dialog as well.
  const systemAlert = jest.spyOn(Alert, 'alert').mockImplementation()
  act(() => showAlert('Printer offline'))
  expect(systemAlert).toHaveBeenCalledTimes(1)
  expect(screen.queryByText('Printer offline')).toBeNull()

  expect(warnings).toEqual([])
})
