import { act, screen, waitFor } from '@testing-library/react-native'
import { RefreshControl } from 'react-native'

import { answerInstead, aRefusal } from '@test/answer-instead'
import { operator } from '@test/backend'
import { holdAnswers } from '@test/late-answers'
import { failNext } from '@test/owner-session'
import { press, renderScreen } from '@test/render-screen'
import { placeOnlineOrder } from '@test/online-orders'
import { type Shop, signInToShop, workAs } from '@test/shop'
import { sellElsewhere } from '@test/transactions'

import { onlineOrderService } from '@/services/domain/online-order-service'
import { toOnlineOrder } from '@/services/domain/online-order-service/records'
import { storeCardPaymentInfo, storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { sendEarlierSales } from '@/services/domain/payments/send-sale'
import { useLocationStore } from '@/store/useLocationStore'

import { ReconciliationScreen } from './ReconciliationScreen'

const SAFE = 'No discrepancies found — safe to close shift.'

let shop: Shop
beforeEach(async () => {
  shop = await signInToShop()
})
afterEach(() => jest.restoreAllMocks())

const anHourAgo = Date.now() - 3_600_000

/** Somebody but the owner works here since yesterday. */
const hireEarlier = () =>
  shop.add('team_members', {
    preferred_name: 'Ada',
    pin_code: '7351',
    created_at: new Date(Date.now() - 86_400_000).toISOString(),
  })

async function pay(
  payments: { reference: string; amount: number; second?: number; provider_reference?: string }[],
) {
  const rows = payments.map(({ second = 0, ...payment }) => ({
    ...payment,
    api_source: 'TERMINAL',
    payment_method: 'cash',
    payment_status: 'completed',
    created_at: new Date(anHourAgo + second * 1000).toISOString(),
  }))
  return (await shop.client.from('payments').insert(rows).select('id').throwOnError()).data
}

/** A movement in the ledger that the balance of 0 never followed. */
async function addDriftingStock(name: string, quantity_delta: number) {
  const common = { price: 1000, location_id: shop.locationId, track_stock: true }
  const item_id = await shop.add('pos_items', { ...common, name: 'Soda' })
  const variation_id = await shop.add('pos_variations', { ...common, name, item_id, stock_quantity: 0 })
  const movement = { variation_id, quantity_delta, movement_type: 'adjustment', user_id: shop.userId }
  await operator().from('inventory_movements').insert(movement).throwOnError()
  return variation_id
}

test.each(['one person', 'a cashier and a storefront'])('an ordinary day of %s ends safe', async (who) => {
  if (who !== 'one person') {
    await workAs('cashier')
    const itemId = await shop.add('pos_items', { name: 'Soda', location_id: shop.locationId })
    await shop.add('pos_variations', { name: 'Regular', item_id: itemId, location_id: shop.locationId })
    for (const customer_name of ['Fatma', 'Juma']) {
      const order = await placeOnlineOrder(shop.userId, { itemId }, { customer_name })
      await onlineOrderService.convertOnlineOrderToTicket(toOnlineOrder(order), {
        businessOwnerId: shop.userId,
      })
    }
  }
  // Two customers buy the same.
  for (const reference of ['S-1', 'S-2']) await storeCashPaymentInfo({ reference, amount: 1000 })
  await renderScreen(<ReconciliationScreen />)
  await screen.findByText(SAFE)
  expect((await shop.read('payments')).length).toBe(who === 'one person' ? 2 : 4)
})

test('is not called safe while a register is silent whose sales may be missing, nor is that an issue', async () => {
  const add = (device_name: string, minutesAgo: number) =>
    shop.add('pos_devices', {
      device_name,
      device_uid: device_name,
      last_seen_at: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
    })
  await add('Counter', 1)
  await add('Garden phone', 60)
  await add('Old tablet', 3 * 24 * 60)
  await renderScreen(<ReconciliationScreen />)
  await screen.findByText(
    /^Garden phone has not been online since .* If it has sold anything since then, that is not here yet\.$/,
  )
  await waitFor(() => expect(screen.queryAllByText('All clear').length).toBe(3))
  expect(screen.getAllByText(/has not been online since/)).toHaveLength(1)
  expect(screen.queryByText(SAFE)).toBeNull()
  expect(screen.queryByText(/require attention/)).toBeNull()

  await shop.client
    .from('pos_devices')
    .update({ last_seen_at: new Date().toISOString() })
    .eq('device_uid', 'Garden phone')
  await press('Refresh')
  await screen.findByText(SAFE)
})

test('a location closes by itself: sales, stock and silent registers of others do not keep it open', async () => {
  await hireEarlier()
  const harbour = { name: 'Harbour' }
  const location_id = await shop.add('pos_locations', harbour)
  act(() => void useLocationStore.getState().addLocation({ ...shop.location, ...harbour, id: location_id }))
  const [payment] = await pay([{ reference: 'REF-1', amount: 2500 }])
  const variation = await addDriftingStock('Large', -7)
  const device = { device_name: 'Linux browser 3F2A', device_uid: 'a', location_id }
  await shop.add('pos_devices', { ...device, last_seen_at: new Date(anHourAgo).toISOString() })
  await renderScreen(<ReconciliationScreen />)
  await screen.findByText('2 issues require attention before closing.')

  await shop.client.from('payments').update({ location_id }).eq('id', payment!.id).throwOnError()
  await shop.client.from('pos_variations').update({ location_id }).eq('id', variation).throwOnError()
  await press('Refresh')
  await screen.findByText(SAFE)
  screen.getByText('End-of-shift review · Market Street')
  screen.getByText(/^Harbour: Linux browser 3F2A has been offline since /)
})

test('says so when it cannot tell whether other registers are silent', async () => {
  await failNext(shop.userId, 'GET', 'pos_devices')
  await renderScreen(<ReconciliationScreen />)
  await screen.findByText(/^Whether other registers were online could not be checked/)
  await waitFor(() => expect(screen.queryAllByText('All clear').length).toBe(3))
  expect(screen.queryByText(SAFE)).toBeNull()
})

test('a clean shift is safe to close, until a pull finds a sale without a cashier', async () => {
  await hireEarlier()
  const { router } = await renderScreen(<ReconciliationScreen />)
  await screen.findByText(SAFE)
  expect(screen.getAllByText('All clear')).toHaveLength(3)

  await pay([{ reference: 'REF-1', amount: 2500 }])
  await act(async () => screen.UNSAFE_getByType(RefreshControl).props.onRefresh())
  await screen.findByText('1 issue require attention before closing.')
  expect(screen.getByText('REF-1')).toBeTruthy()
  expect(screen.getByText(/^CASH · \w{3} \d+, \d\d:\d\d/)).toBeTruthy()
  expect(screen.getByText(/2,500/)).toBeTruthy()

  await press('Close')
  expect(router.back).toHaveBeenCalled()
})

test('"safe to close" does not outlast what is sold while the screen stays open', async () => {
  const timers = jest.spyOn(globalThis, 'setInterval')
  await hireEarlier()
  await renderScreen(<ReconciliationScreen />)
  await screen.findByText(SAFE)
  await pay([{ reference: 'REF-1', amount: 2500 }])
  act(() => timers.mock.calls.forEach(([check, delay]) => delay === 60_000 && check()))
  expect(screen.getAllByText('All clear')).toHaveLength(3)
  await screen.findByText('1 issue require attention before closing.')
})

test('it is not safe to close while a sale waits on this device', async () => {
  await workAs('cashier')
  await storeCardPaymentInfo({ reference: 'WAITS', amount: 4321, isOnline: false, isMoneyTaken: true })
  await renderScreen(<ReconciliationScreen />)
  await screen.findByText('WAITS')
  await waitFor(() => expect(screen.queryAllByText('All clear').length).toBe(3))
  screen.getByText('1 issue require attention before closing.')

  await act(sendEarlierSales)
  await press('Refresh')
  await screen.findByText(SAFE)
  expect(screen.queryAllByText('Unsent sales').length).toBe(0)
})

test('payments that are no sales are neither unattributed nor duplicates', async () => {
  await sellElsewhere(shop, { payment_status: 'Paid Twice' }, { payment_status: 'Unconfirmed' })
  await renderScreen(<ReconciliationScreen />)
  expect(await screen.findByText(SAFE)).toBeTruthy()
})

test('a charge taken twice and stock that left its ledger are listed', async () => {
  const [first, second] = await pay([
    { reference: 'A', amount: 900, provider_reference: 'QGH7' },
    { reference: 'B', amount: 900, provider_reference: 'QGH7', second: 42.4 },
  ])
  await hireEarlier()
  await addDriftingStock('Large', -7)
  await addDriftingStock('Regular', 2.5)
  await renderScreen(<ReconciliationScreen />)

  await screen.findByText('5 issues require attention before closing.')
  const texts = [
    `#${first!.id} ↔ #${second!.id}`,
    /^CASH · 42s apart · \w/,
    'Soda (Large)',
    'Soda',
    'cached 0 · ledger -7',
  ]
  for (const text of [...texts, '+7', '-2.5']) expect(screen.getByText(text)).toBeTruthy()
})

test('of 51 findings the newest 50 are shown and counted', async () => {
  await hireEarlier()
  await pay(Array.from({ length: 51 }, (_, n) => ({ reference: `REF-${n}`, amount: 100 + n, second: n })))
  await renderScreen(<ReconciliationScreen />)

  await screen.findByText('50 issues require attention before closing.')
  const shown = screen.getAllByText(/^REF-/).map(({ props }) => props.children)
  expect([shown.length, shown[0], shown.at(-1)]).toEqual([50, 'REF-50', 'REF-1'])
  expect(screen.getByText('50+')).toBeTruthy()
  expect(screen.getByText('+ more — showing the first 50.')).toBeTruthy()
})

test('a check that fails on a refresh takes back "safe to close", and the others load on', async () => {
  await renderScreen(<ReconciliationScreen />)
  await screen.findByText(SAFE)
  answerInstead({ 'GET /rest/v1/suspected_duplicate_payments': aRefusal('statement timeout', 500) })
  await press('Refresh')

  await screen.findByText('Couldn’t load: statement timeout')
  await screen.findByRole('button', { name: 'Refresh', disabled: false })
  expect(screen.getByText('!')).toBeTruthy()
  expect(screen.getAllByText('All clear')).toHaveLength(2)
  expect(screen.getByText('0 issues require attention before closing.')).toBeTruthy()

  jest.restoreAllMocks()
  await press('Refresh')
  await screen.findByText(SAFE)
})

test('a backend without the views has no failure, and no all-clear either', async () => {
  answerInstead({
    'GET /rest/v1/unattributed_payments': Response.json({ code: 'PGRST205', message: '?' }, { status: 404 }),
    'GET /rest/v1/suspected_duplicate_payments': aRefusal('Relation Does Not Exist'),
    'GET /rest/v1/inventory_balance_drift': aRefusal('Could not find it in the schema cache'),
  })
  await renderScreen(<ReconciliationScreen />)

  await waitFor(() => expect(screen.queryAllByText('Not available yet.').length).toBe(3))
  expect(screen.getAllByText('N/A')).toHaveLength(3)
  await screen.findByText('0 issues require attention before closing.')
})

test('says nothing of issues while a check is still running and none has found any', async () => {
  const { release } = holdAnswers('inventory_balance_drift')
  await renderScreen(<ReconciliationScreen />)
  await waitFor(() => expect(screen.queryAllByText('All clear').length).toBe(2))
  screen.getByText('Checking...')
  expect(screen.queryByText(/require attention/)).toBeNull()
  release()
  await screen.findByText(SAFE)
  expect(screen.queryByText('Checking...')).toBeNull()
})

test('drift whose names cannot be read shows the start of the id', async () => {
  const id = await addDriftingStock('Large', 7)
  await failNext(shop.userId, 'GET', 'pos_variations')
  await renderScreen(<ReconciliationScreen />)
  expect(await screen.findByText(id.slice(0, 8))).toBeTruthy()
})
