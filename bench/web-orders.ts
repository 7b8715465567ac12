/*
 * Estimates the data that web orders cost each of two registers in a day. It fills a restaurant
 * with old paid orders, starts two register processes and a kitchen printer, and places new orders
 * one at a time, each paid and fulfilled before the next. Since a full day of polling would take
 * too long, it measures a few looks at the order list and scales them up.
 */
import './node-variants'
import '../test/register-settings'

import { pause } from '@/utils/time'

import { operator } from '../test/backend'
import { payOnline, placeOnlineOrder, readOnlineSale } from '../test/online-orders'
import { openRestaurant, startKitchenPrinter } from './small-restaurant'
import { startRegister } from './start-register'

// What the web storefront's orders cost two registers in a day: the list is asked for twice a minute.

const OLD_ORDERS = 1000
const ORDERS = 100
/**
 * Ten hours of 60 minutes with two looks each make 1200.
 */
const LOOKS = 10 * 60 * 2
const MEASURED_LOOKS = 20

async function main() {
  const { log } = console
  for (const method of ['log', 'warn'] as const) console[method] = () => undefined
  setInterval(() => undefined, 1000)

  const { userId, dish, signIn } = await openRestaurant()
  const ware = { itemId: dish.item.id, variationId: dish.variation.id }
  const sample = await placeOnlineOrder(userId, ware, { status: 'FULFILLED' })
  // Without its id, the sample serves as a template for the other old orders, each of which gets a
  // new id. The sample itself is the first, hence one fewer below.
  const { id: _, ...old } = sample
  const { data } = await operator()
    .from('menu_order_inquiries')
    .insert(Array.from({ length: OLD_ORDERS - 1 }, () => old))
    .select('id')
    .throwOnError()
  const payments = data.map(({ id }) => ({
    inquiry_id: id,
    payment_method: 'card',
    status: 'paid',
    amount: 2000,
  }))
  await operator().from('menu_order_payments').insert(payments).throwOnError()

  const kitchen = await startKitchenPrinter()
  const registers = [startRegister(), startRegister()]
  for (const register of registers) {
    // A line from 0 to 0 adds no delay; it is laid before the register opens.
    await register.ask({ do: 'lay line', line: { from: 0, to: 0 }, seed: 1 })
    await register.ask({ do: 'open', ...signIn, printer: kitchen.record })
  }
  await pause(5000)
  for (let left = ORDERS; left > 0; left--) {
    const { id } = await placeOnlineOrder(userId, ware)
    await payOnline(id, { reference: id })
    // An order is done when a register has brought it to this status, so orders never pile up.
    while ((await readOnlineSale(id)).status !== 'FULFILLED') await pause(50)
  }
  await pause(5000)

  const countAll = async () =>
    (await Promise.all(registers.map((one) => one.count()))).map(({ bytes }) => bytes)
  const before = await countAll()
  for (let left = MEASURED_LOOKS; left > 0; left--)
    await Promise.all(registers.map((register) => register.ask({ do: 'look for web orders' })))
  const after = await countAll()
  // The bytes so far plus the cost of one look times 1200: with 2,000,000 bytes before and
  // 2,020,000 after 20 looks, a look costs 1000 and the day 3.2 MB.
  const day = before.map((bytes, index) => bytes + ((after[index]! - bytes) / MEASURED_LOOKS) * LOOKS)
  const costs = day.map((bytes) => `${(bytes / 1e6).toFixed(1)} MB`).join(' and ')
  log(
    `A day of ${ORDERS} web orders, with ${OLD_ORDERS} old ones, at two registers: ${costs} (aim: under 5 MB each)`,
  )
  process.exit(0)
}

void main()
