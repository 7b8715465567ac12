import { randomUUID } from 'node:crypto'

import { toOnlineOrder } from '@/services/domain/online-order-service/records'

import { type Account, signUpOwner } from '@test/backend'
import { createDice } from '@test/dice'
import type { Order, Ware } from '@test/driven-register'
import type { Mishaps } from '@test/mishaps'
import { placeOnlineOrder, readOnlineSale } from '@test/online-orders'
import { startPrinter } from '@test/printer'
import { createRegister } from '@test/driven-registers'
import { createWaiter, readTickets } from '@test/ticket-waiter'
import { until } from '@test/until'

async function stockWare({ client }: Account, location_id: string): Promise<Ware> {
  const ware = { itemId: randomUUID(), variationId: randomUUID() }
  const item = { id: ware.itemId, name: 'Soda', location_id }
  await client.from('pos_items').insert(item).throwOnError()
  const variation = { id: ware.variationId, item_id: item.id, price: 1000, stock_quantity: 1000, location_id }
  await client.from('pos_variations').insert(variation).throwOnError()
  return ware
}

const readBooks = async ({ client }: Account) => ({
  sales: (
    await client
      .from('payments')
      .select('reference, amount, payment_items(quantity), payment_parts(amount)')
      .order('reference')
      .throwOnError()
  ).data,
  wares: (await client.from('pos_variations').select('id, price, stock_quantity').order('id').throwOnError())
    .data,
})

const stepCount = 50
/** `SEEDS=3,4,5` tries others. */
const seeds = String(process.env.SEEDS ?? '1,2')
  .split(',')
  .map((seed) => ({ seed: Number(seed) }))

test.each(seeds)(
  'two registers and many mishaps: each sale and ticket counts once, seed $seed',
  async ({ seed }) => {
    const roll = createDice(seed)
    const owner = await signUpOwner()
    const { email, password } = owner
    const locationId = randomUUID()
    const registers = [1, 2].map(() => createRegister({ do: 'open', email, password, locationId }))
    for (const tell of registers) await tell({ do: 'sync' })

    // Both sell the first ware, and one of them prices it. Each has another that it alone sells, counts and prices.
    const wares = [0, 1, 2].map(() => stockWare(owner, locationId))
    const stocked = await Promise.all(wares)
    for (const tell of registers) await tell({ do: 'sync' })
    const books = stocked.map(({ variationId }) => ({ id: variationId, price: 1000, stock_quantity: 1000 }))
    const sales: { reference: string }[] = []
    const waiters = registers.map(() => createWaiter(stocked[0]!))

    for (let step = 0; step < stepCount; step++) {
      const who = roll(2)
      const which = roll(2) && who + 1
      const [ware, book] = [stocked[which]!, books[which]!]
      const requests = Array.from({ length: 15 }, () =>
        roll(8) ? 'answered' : roll(2) ? 'lost' : 'unanswered',
      )
      const ahead = { requests, statementsLeft: roll(6) ? undefined : roll(40) } as Mishaps
      const tell = (order: Order) => registers[who]!(order, ahead)

      const quantity = 1 + roll(3)
      const sold = { amount: quantity * 1000, payment_items: [{ quantity }] }
      const id = randomUUID()
      switch (roll(13)) {
        case 0:
        case 1:
          await tell({ do: 'sell', ware, quantity, clientTxnId: id })
          sales.push({ reference: `CASH-${id}`, ...sold, payment_parts: [] } as never)
          book.stock_quantity -= quantity
          break
        case 2: {
          await tell({ do: 'split', ware, quantity, reference: `SPLIT-${id}` })
          const part = { amount: quantity * 500 }
          sales.push({ reference: `SPLIT-${id}`, ...sold, payment_parts: [part, part] } as never)
          book.stock_quantity -= quantity
          break
        }
        case 3:
          if (which === 0 && who === 1) break
          book.price = 1001 + step
          await tell({ do: 'edit', ware, price: book.price })
          break
        case 4:
          if (which === 0) break
          book.stock_quantity = 500 + step
          await tell({ do: 'edit', ware, stock_quantity: book.stock_quantity })
          break
        case 5:
          await tell({ do: 'connect', isOnline: roll(2) === 0 })
          break
        case 6:
          await tell({ do: 'sync' })
          break
        default: {
          const order = waiters[who]!.chooseStep(roll)
          await tell(order)
          if (order.step !== 'pay') break
          const paid = { amount: order.quantity * 1000, payment_items: [{ quantity: order.quantity }] }
          sales.push({ reference: `CASH-${order.id}`, ...paid, payment_parts: [] } as never)
          books[0]!.stock_quantity -= order.quantity
        }
      }
    }

    for (const tell of [...registers, ...registers]) {
      await tell({ do: 'connect', isOnline: true })
      expect(await tell({ do: 'sync' })).toBe(true)
    }
    sales.sort((one, other) => (one.reference < other.reference ? -1 : 1))
    books.sort((one, other) => (one.id < other.id ? -1 : 1))
    expect(await readBooks(owner)).toEqual({ sales, wares: books })
    expect(await readTickets(owner)).toEqual(
      Object.assign({}, ...waiters.map((one) => one.expectedTickets())),
    )
    for (const tell of registers) expect(await tell({ do: 'read' })).toEqual({ unsent: [], wares: books })
  },
)

test('a register that is killed in every step of a ticket offline leaves what the same steps leave online', async () => {
  const owner = await signUpOwner()
  const { email, password } = owner
  const locationId = randomUUID()
  const ware = await stockWare(owner, locationId)
  const tell = createRegister({ do: 'open', email, password, locationId })
  await tell({ do: 'sync' })
  const waiter = createWaiter(ware)
  const [first, second, third] = [randomUUID(), randomUUID(), randomUUID()]
  await tell(waiter.save(first, 'cold', 2))
  await tell({ do: 'connect', isOnline: false })

  const steps = [
    waiter.save(second, 'warm', 1),
    waiter.save(first, 'warm', 3),
    waiter.merge(first, second),
    waiter.split(first, third),
    waiter.pay(third),
  ]
  for (const step of steps) await tell(step, { requests: [], statementsLeft: 4 })
  await tell({ do: 'connect', isOnline: true })
  await until(async () => {
    await tell({ do: 'sync' })
    return ((await tell({ do: 'read' })) as { unsent: [] }).unsent.length === 0
  })
  expect(await readTickets(owner)).toEqual({
    [first]: { status: 'active', total: 4900, lines: { cold: 1, warm: 4 } },
    [second]: { status: 'voided', total: 0, lines: {} },
    [third]: { status: 'completed', total: 1000, lines: { cold: 1 } },
  })
  expect((await readBooks(owner)).sales).toMatchObject([{ reference: `CASH-${third}`, amount: 1000 }])
})

test('three registers and one new online order: all announce it, and one of them books and prints it', async () => {
  const owner = await signUpOwner()
  const { email, password } = owner
  const locationId = randomUUID()
  const ware = await stockWare(owner, locationId)
  const kitchen = await startPrinter('Kitchen')
  const registers = [1, 2, 3].map(() => createRegister({ do: 'open', email, password, locationId }))
  await Promise.all(registers.map((tell) => tell({ do: 'sync' })))

  const order = toOnlineOrder(await placeOnlineOrder(owner.userId, ware))
  const outcomes = await Promise.all(
    registers.map((tell) => tell({ do: 'take in', orders: [order], printer: kitchen.record })),
  )

  expect(outcomes).toEqual(Array(3).fill({ announced: ['Fatma: 2x Soda'], complaints: [] }))
  expect(kitchen.jobs).toEqual([expect.stringContaining('Soda')])
  expect(await readOnlineSale(order.id)).toMatchObject({
    status: 'FULFILLED',
    tickets: [{ status: 'completed', items: [{ quantity: 2 }] }],
    payments: [{ amount: 2000, items: [{ quantity: 2 }] }],
  })
  await kitchen.switchOff()
})

test('two kitchens, a kiosk and a burst of web orders: each is cooked once, where it is sold, and told of nowhere else', async () => {
  const owner = await signUpOwner()
  const { email, password, client, userId } = owner
  const places = await Promise.all(
    ['Grill', 'Bakery', 'Kiosk'].map(async (name) => {
      const { data } = await client
        .from('pos_locations')
        .insert({ name })
        .select('id')
        .single()
        .throwOnError()
      const locationId = data.id as string
      const ware = await stockWare(owner, locationId)
      const registers = [1, 2].map(() => createRegister({ do: 'open', email, password, locationId }))
      return { name, locationId, ware, registers, printer: await startPrinter(name) }
    }),
  )
  const orders = await Promise.all(
    places.flatMap(({ name, locationId, ware }) =>
      [locationId, null, null, locationId].map((location_id, n) =>
        placeOnlineOrder(userId, ware, { location_id, customer_name: `${name} ${n}` }),
      ),
    ),
  )
  const [grill, bakery] = places.map(({ ware }) => ({ ...ware, name: 'Soda', quantity: 1, unitPrice: 1000 }))
  const shared = { customer_name: 'Both', line_items: [grill, bakery] as never }
  const both = await placeOnlineOrder(userId, grill!, shared)

  const heard = await Promise.all(
    places.map(({ registers, printer }) =>
      Promise.all(registers.map((tell) => tell({ do: 'take in', printer: printer.record }))),
    ),
  )
  const { data: notices } = await client
    .from('user_notifications')
    .select('location_id, message')
    .throwOnError()
  for (const [index, { name, locationId, printer }] of places.entries()) {
    const own = [0, 1, 2, 3].map((n) => `${name} ${n}`)
    const told = (name === 'Kiosk' ? own : ['Both', ...own]).sort()
    for (const register of heard[index] as { announced: string[]; complaints: string[] }[]) {
      expect(told).toEqual(expect.arrayContaining(register.announced.map((text) => text.split(':')[0])))
      expect(register.complaints).toEqual(name === 'Kiosk' ? [] : ['Sold elsewhere too: Both'])
    }
    const read = notices.filter((notice) => notice.location_id === locationId)
    expect(read.map(({ message }) => message!.split(':')[0]).sort()).toEqual(told)
    expect(printer.jobs.map((job) => own.find((customer) => job.includes(customer))).sort()).toEqual(
      [...own].sort(),
    )
    for (const { id, customer_name } of orders.filter((order) => own.includes(order.customer_name!))) {
      const sale = { location_id: locationId }
      expect([customer_name, await readOnlineSale(id)]).toMatchObject([
        customer_name,
        { status: 'FULFILLED', tickets: [sale], payments: [sale] },
      ])
    }
    await printer.switchOff()
  }
  expect(await readOnlineSale(both.id)).toMatchObject({ status: 'NEW', payments: [] })
})
