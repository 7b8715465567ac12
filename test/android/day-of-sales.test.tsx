/*
 * Takes the register through three cash sales on a tablet, rung up by taps and by scans, once for
 * each of three Android API levels. The runs share one shop, which is created before the first of
 * them, and its payments add up. They therefore have to go in order: the first signs in, the later
 * ones start with its session, and each expects the payments of the runs before it besides its
 * own.
 */
import { screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { TABLET } from '@test/render-screen'
import { foundShop } from '@test/shop'
import { runOnAndroid, scan, tap } from '@test/touch'

import { collectWarnings, signIn, startApp } from './app'

// React Native's Jest preset mocks these three. Without the mocks their real code runs, and only
// the native field beneath TextInput is replaced.
jest.unmock('react-native/Libraries/Components/RefreshControl/RefreshControl')
jest.unmock('react-native/Libraries/Components/ScrollView/ScrollView')
jest.unmock('react-native/Libraries/Components/TextInput/TextInput')
jest.mock(
  'react-native/Libraries/Components/TextInput/AndroidTextInputNativeComponent',
  () => require('@test/native-field').nativeField,
)

let shop: Awaited<ReturnType<typeof foundShop>>
beforeAll(async () => {
  shop = await foundShop()
  const { add, locationId: location_id } = shop
  const stocked = { price: 1000, stock_quantity: 100, location_id }
  const item_id = await add('pos_items', { name: 'Soda', ...stocked })
  await add('pos_variations', { item_id, is_default: true, barcode: '4001', ...stocked })
})

async function pay(amount: string) {
  await tap(`Charge TZS ${amount}`)
  await tap('Cash')
  await screen.findByText('Payment Successful')
}

test.each([
  { apiLevel: 26, days: 1 },
  { apiLevel: 29, days: 2 },
  { apiLevel: 34, days: 3 },
])('a day of sales by taps and by scans, on Android API $apiLevel', async ({ apiLevel, days }) => {
  const warnings = collectWarnings()
  runOnAndroid(apiLevel)
  startApp(TABLET)
  // The second start finds the session of the first.
  if (days === 1) await signIn(shop)

  await tap(/^Soda, /)
  await tap(/^Soda, /)
  await pay('2,000.00')
  await tap('Print Receipt')
  await answerAlert('Cancel')
  await tap('New Sale')

  // The scans wait until the sale screen is drawn again.
  await screen.findByRole('button', { name: /^Soda, / })
  await scan('4001')
  await scan('4001')
  await scan('4001')
  await pay('3,000.00')
  // The next guest's goods begin the next sale.
  await scan('4001')
  await pay('1,000.00')
  await tap('New Sale')
  await screen.findByRole('button', { name: /^Soda, / })

  // For `days` 2 this is 1000, 2000 and 3000 twice over: one, two and three sodas at 1000 each.
  // Both lists go through the same sort, so the order in which the backend gives its rows does not
  // matter.
  const sold = Array.from({ length: days }, () => [1000, 2000, 3000]).flat()
  await waitFor(async () => {
    const amounts = (await shop.read('payments')).map(({ amount }: { amount: number }) => amount)
    expect(amounts.sort()).toEqual(sold.sort())
  })
  expect(warnings).toEqual([])
  await screen.unmountAsync()
})
