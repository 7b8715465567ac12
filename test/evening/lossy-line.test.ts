/*
 * Two phones serve one shop at the same time, while a third of their requests are carried out but
 * never answered. Each opens, saves, recalls, extends and pays its tickets one after another; then
 * both sync until nothing waits, and the books are compared with what was ordered. A repeated
 * request that counted twice would show up as extra units, tickets or payments.
 */
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Mishaps } from '../mishaps'
import { until } from '../until'
import type { Order } from './orders'
import { openShop, readBooks } from './shop'
import { createStation, type Station } from './station'

/**
 * For each phone, so the books must end with 40 tickets and 40 payments.
 */
const ORDERS = 20

/** The backend does what every third request asks, but the phone never hears of it. */
const loseEveryThird = (from: number): Mishaps => ({
  requests: Array.from({ length: 300 }, (_, n) => ((n + from) % 3 === 0 ? 'unanswered' : 'answered')),
})

test('over a line that loses every third answer, each order is cooked once, on one ticket, and paid once', async () => {
  const shop = await openShop()
  const { owner, locationId, menu } = shop
  const files = mkdtempSync(join(tmpdir(), 'lossy-line-'))
  const opening: Order = { do: 'open', email: owner.email, password: owner.password, locationId, menu }
  const phones = ['Ann', 'Ben'].map((name) => createStation(name, mkdtempSync(join(files, name)), opening))
  const read: string[] = []

  async function serve({ name, tell }: Station) {
    let count = 0
    async function press(order: Order) {
      // The pattern shifts with each press, so that the loss does not always hit the same request:
      // the first one with `from` 0, the third with 1, the second with 2.
      const answer = await tell(order, loseEveryThird(count++))
      read.push(...[answer?.refusal ?? [], answer?.told ?? []].flat())
      return answer?.result
    }
    for (let n = 0; n < ORDERS; n++) {
      const table = `${name} ${n}`
      const [first, second] = [menu[n % menu.length]!.name, menu[(n + 1) % menu.length]!.name]
      await press({ do: 'ring up', lines: [{ dish: first, quantity: 2, note: '' }] })
      const { ticketId } = (await press({ do: 'save', name: table })) as { ticketId: string }
      await press({ do: 'recall', ticketId })
      await press({
        do: 'ring up',
        lines: [{ dish: second, quantity: 1, note: '' }],
      })
      await press({ do: 'save', name: table })
      await press({ do: 'recall', ticketId })
      await press({ do: 'pay', clientTxnId: randomUUID() })
    }
  }

  try {
    await Promise.all(phones.map(serve))
    expect(read).toEqual([])
    // Changes may still wait on a phone after its last press, and the books would lack them if
    // read now.
    for (const { tell } of phones) await until(async () => !(await tell({ do: 'sync' }))?.isWaiting)

    const { tickets, payments } = await readBooks(shop)
    const { data: rounds } = await owner.client
      .from('ticket_rounds')
      .select('ticket_id, lines')
      .throwOnError()
    // A changed line comes with its earlier state, and only the difference is cooked: from 2 to 3
    // is 1 unit, while a line without `before` counts in full.
    const cooked = rounds.flatMap(({ ticket_id, lines }) =>
      (lines as { quantity: number; before: { quantity: number } | null }[]).map((line) => ({
        ticket_id,
        units: line.quantity - (line.before?.quantity ?? 0),
      })),
    )
    const served = tickets.map(({ id, name, status, lines }) => ({
      name,
      status,
      units: lines.reduce((sum, { quantity }) => sum + quantity, 0),
      cooked: cooked.filter((line) => line.ticket_id === id).reduce((sum, { units }) => sum + units, 0),
    }))
    const names = phones.flatMap(({ name }) => Array.from({ length: ORDERS }, (_, n) => `${name} ${n}`))
    // Two units of the first round and one of the second.
    const all = { status: 'completed', units: 3, cooked: 3 }
    expect(served.sort((one, other) => one.name.localeCompare(other.name))).toEqual(
      names.sort((one, other) => one.localeCompare(other)).map((name) => ({ name, ...all })),
    )
    const sumOf = (amounts: number[]) => amounts.reduce((sum, amount) => sum + amount, 0)
    expect(payments.map(({ status }) => status)).toEqual(names.map(() => 'completed'))
    expect(sumOf(payments.map(({ amount }) => amount))).toBe(sumOf(tickets.map(({ total }) => total)))
  } finally {
    for (const phone of phones) phone.end()
    rmSync(files, { recursive: true, force: true })
  }
})
