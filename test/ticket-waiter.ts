import { randomUUID } from 'node:crypto'

import type { Account } from './backend'
import type { TicketOrder } from './driven-tickets'

/** A ticket on paper. Its lines are so many units under each note. */
interface Slip {
  status: string
  discount: number
  lines: Record<string, number>
}

const unitsOf = ({ lines }: Slip) => Object.values(lines).reduce((total, units) => total + units, 0)

/** Gives a register its orders, and keeps on paper what the tickets must be after them. */
export function createWaiter(ware: TicketOrder['ware']) {
  const slips: Record<string, Slip> = {}
  const order = { do: 'ticket', ware } as const

  function add(id: string, note: string, units: number) {
    const { lines } = slips[id]!
    lines[note] = (lines[note] ?? 0) + units
    if (lines[note] === 0) delete lines[note]
  }

  function save(id: string, note: string, units: number): TicketOrder {
    const isNew = !slips[id]
    const { discount, lines } = (slips[id] ??= { status: 'active', discount: 100, lines: {} })
    add(id, note, units)
    return { ...order, step: 'save', id, isNew, discount, lines: { ...lines }, changeId: randomUUID() }
  }

  function merge(id: string, sourceId: string): TicketOrder {
    for (const [note, units] of Object.entries(slips[sourceId]!.lines)) add(id, note, units)
    slips[sourceId] = { status: 'voided', discount: 0, lines: {} }
    return { ...order, step: 'merge', id, sourceId }
  }

  function split(id: string, newTicketId: string): TicketOrder {
    const note = Object.keys(slips[id]!.lines)[0]!
    add(id, note, -1)
    slips[newTicketId] = { status: 'active', discount: 0, lines: { [note]: 1 } }
    return { ...order, step: 'split', id, newTicketId, note }
  }

  function pay(id: string): TicketOrder {
    slips[id]!.status = 'completed'
    return { ...order, step: 'pay', id, quantity: unitsOf(slips[id]!) }
  }

  function chooseStep(roll: (limit: number) => number): TicketOrder {
    const open = Object.keys(slips).filter((id) => slips[id]!.status === 'active')
    const [id] = open.splice(roll(open.length), 1)
    const step = roll(5)
    if (id && step === 0 && open[0]) return merge(id, open[0])
    if (id && step === 1 && unitsOf(slips[id]!) > 1) return split(id, randomUUID())
    if (id && step === 2) return pay(id)
    return save(id && step === 3 ? id : randomUUID(), roll(2) ? 'cold' : 'warm', 1 + roll(3))
  }

  const expectedTickets = () =>
    Object.fromEntries(
      Object.entries(slips).map(([id, slip]) => {
        const { status, discount, lines } = slip
        return [id, { status, total: unitsOf(slip) * 1000 - discount, lines }]
      }),
    )

  return { save, merge, split, pay, chooseStep, expectedTickets }
}

/** The backend's tickets, in the form of `expectedTickets`. */
export async function readTickets({ client }: Account) {
  const { data } = await client.from('saved_orders').select('*, saved_order_items(*)').throwOnError()
  return Object.fromEntries(
    data.map(({ id, status, total_amount, saved_order_items }) => {
      const lines: Slip['lines'] = {}
      for (const { note, quantity } of saved_order_items) lines[note] = (lines[note] ?? 0) + quantity
      return [id, { status, total: total_amount, lines }]
    }),
  )
}
