import { setUpTicketShop } from '@test/ticket-shop'

import { supabase } from '@/services/platform/supabase'

import { readOrderPage } from './order-history'

const { shop } = setUpTicketShop()

const HOUR = 3_600_000
const midnight = new Date(2025, 2, 4).getTime()

async function complete(...times: number[]) {
  const orders = times.map((time) => ({
    location_id: shop.locationId,
    status: 'completed',
    created_at: new Date(time).toISOString(),
  }))
  await supabase.from('saved_orders').insert(orders).throwOnError()
}

const minutes = (count: number, from: number) =>
  Array.from({ length: count }, (_, minute) => from + minute * 60_000)

test('a page holds whole days, each order is in one of them, and none reads what it does not hold', async () => {
  await complete(
    ...minutes(20, midnight + 26 * HOUR),
    ...minutes(70, midnight),
    ...Array(55).fill(midnight - 1),
  )
  await complete(midnight - 48 * HOUR)
  const requests = jest.spyOn(globalThis, 'fetch')

  const pages = []
  let before: string | undefined
  do {
    const filter = {
      userId: shop.userId,
      locationId: shop.locationId,
      status: 'completed',
    } as const
    const page = await readOrderPage(filter, true, before)
    pages.push(page.orders)
    before = page.before
  } while (before)

  expect(pages.map(({ length }) => length)).toEqual([90, 55, 1])
  expect(new Set(pages.flat().map(({ id }) => id)).size).toBe(146)
  expect(requests).toHaveBeenCalledTimes(5)
})
