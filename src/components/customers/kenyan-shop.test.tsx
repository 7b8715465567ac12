/*
 * Follows one returning customer through a Kenyan shop: 40 contacts are imported, the customer is
 * picked for a sale, and a mobile payment goes to a test gateway. The steps share one shop and one
 * session, so the later screens work with the data that the import left behind.
 */
import { screen, waitFor } from '@testing-library/react-native'

import { resultOf, startKenyanGateway } from '@test/kenyan-gateway'
import { answerAlert } from '@test/notices'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'
import { stockedLines } from '@test/soda-cart'

import { CustomerPicker } from '@/components/sale/cart/CustomerPicker'
import { MobileMoneyModal } from '@/components/payments/MobileMoneyModal'
import { isKenyanNumber } from '@/services/domain/payments/kenya/phone'
import { addressBook } from '@/services/platform/device/contacts.node'

import { ImportContactsScreen } from './ImportContactsScreen'

test('after an import of 40 contacts, a regular in Kenya is at hand in the next sale and pays by M-Pesa', async () => {
  const gateway = await startKenyanGateway()
  const shop = await signInToShop({ country_id: 'KE' })
  // The number carries both +254 and the local 0. The payment below must still reach the gateway
  // as 254722915004.
  const regular = { first_name: 'Wanjiku', last_name: 'Kamau', phone_number: '+254 0722 915 004' }
  const regularId = await shop.add('customers', { ...regular, location_id: shop.locationId })
  // Gives the customer a past payment, which sets this one apart from the 40 newcomers.
  const earlier = { reference: 'A-1', amount: 400, api_source: 'CASH', customer_id: regularId }
  await shop.client.from('payments').insert(earlier).throwOnError()
  // The numbers run from 0712 345 610 to 0712 345 649, so no two contacts share one.
  addressBook.entries = Array.from({ length: 40 }, (_, index) => ({
    id: String(index),
    name: `Friend${index} Contact`,
    phoneNumbers: [`0712 345 6${10 + index}`],
  }))
  const { rerender } = await renderScreen(<ImportContactsScreen />)
  // The space after the number matters: without it, the pattern for Friend1 would also match
  // Friend10 to Friend19.
  for (const { id } of addressBook.entries) await press(new RegExp(`^Friend${id} `), 'checkbox')
  await press('Import (40)')
  expect(await answerAlert()).toMatchObject({ message: 'Successfully imported 40 contacts as customers.' })

  const imported = await shop.read('customers', { last_name: 'Contact' })
  expect(imported!.filter(({ phone_number }) => isKenyanNumber(phone_number))).toHaveLength(40)

  const onPick = jest.fn()
  await rerender(<CustomerPicker onBack={jest.fn()} onAdd={jest.fn()} onPick={onPick} />)
  // Pressed without any search, so the customer must be in the picker's first list despite the 40
  // others.
  await press(/^Wanjiku/)
  expect(onPick).toHaveBeenCalledWith(expect.objectContaining({ id: regularId }))

  const cartItems = await stockedLines(shop.userId)
  // Set before the payment starts, so that the answer is ready when the status is asked for.
  gateway.answers.status = resultOf('0')
  await rerender(
    <MobileMoneyModal amount={2000} provider="mpesa" customerId={regularId} cartItems={cartItems} />,
  )
  await screen.findByText('Wanjiku Kamau')
  await press('Initiate Payment')
  // Looks every 500 ms until the payment of 2000 is stored. The amount keeps the earlier payment
  // of 400 out of the count.
  await waitFor(async () => expect(await shop.read('payments', { amount: 2000 })).toHaveLength(1), {
    interval: 500,
  })
  expect(gateway.sent('pay')).toMatchObject([{ json: { AccountNumber: '254722915004' } }])
  expect(await shop.read('payments', { amount: 2000 })).toMatchObject([
    { payment_method: 'M-Pesa Kenya', customer_id: regularId },
  ])
  await gateway.close()
})
