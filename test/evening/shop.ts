/*
 * Sets up a shop on the backend under a new owner, and later reads its tickets, payments and stock
 * back for the audit. The menu made at the opening serves the reading too, because it turns the
 * item ids in the rows into dish names. Tickets come out in the shape that a register shows, which
 * makes the two comparable.
 */
import { randomUUID } from 'node:crypto'

import type { Database } from '@/types/database'

import { type Account, signUpOwner } from '../backend'
import { addMenu, goneUnits } from '../stocked-menu'
import type { Books, StoredPayment } from './audit'
import type { Units } from './ledger'
import { type Dish, dishOf, type Line, type SeenTicket } from './orders'

// The evening's shop, as the backend has it

const dishes =
  'Chips Samosa Pilau Ugali Chapati Mishkaki Biryani Kachori Mandazi Bhajia Githeri Matoke Omelette Salad Soup Pizza'

export async function openShop() {
  const owner = await signUpOwner()
  const locationId = randomUUID()
  // Each dish has a price of its own: Chips cost 1000, Samosa 1100, and Pizza, the sixteenth,
  // 2500. The ids are made here, so the registers can be given them without asking the backend.
  const menu = dishes.split(' ').map((name, index): Dish => {
    const price = 1000 + 100 * index
    return { id: randomUUID(), variationId: randomUUID(), name, price }
  })
  await addMenu(owner, locationId, menu)
  const member = { business_owner_id: owner.userId, preferred_name: 'Asha', pin_code: '2001' }
  // The id is the backend's, and is read back because tickets are assigned by it.
  const { data } = await owner.client.from('team_members').insert(member).select('id').single().throwOnError()
  return { owner, locationId, menu, memberId: data.id as string }
}

export type Shop = Awaited<ReturnType<typeof openShop>>

type LineRow = Database['public']['Tables']['saved_order_items']['Row']

async function readTickets({ client }: Account, menu: Dish[]): Promise<SeenTicket[]> {
  // The oldest first, which is also their order in the story.
  const { data } = await client
    .from('saved_orders')
    .select('*, lines:saved_order_items(*)')
    .order('created_at')
    .throwOnError()
  return data.map(({ id, ticket_name: name, status, total_amount: total, lines }) => ({
    id,
    name,
    status,
    total,
    lines: (lines as LineRow[]).map((line): Line => ({
      id: line.id,
      dish: dishOf(menu, line.item_id, line.modifiers as []),
      quantity: line.quantity,
      note: line.note ?? '',
      total: line.total_price,
      isServed: line.status === 'completed',
    })),
  }))
}

async function readPayments({ client }: Account, menu: Dish[]): Promise<StoredPayment[]> {
  const { data } = await client.from('payments').select('*, lines:payment_items(*)').throwOnError()
  return data.map(({ client_txn_id: clientTxnId, amount, payment_status: status, lines }) => {
    // Units of one dish are added up over the lines: 2 and 1 give 3. The total of the lines is
    // summed apart from the amount, so the two can differ and be compared.
    const sold: Units = {}
    let linesTotal = 0
    for (const { item_id, quantity, total_price } of lines) {
      // No modifiers are given, so lines of the same item are counted under one name.
      const dish = dishOf(menu, item_id)
      sold[dish] = (sold[dish] ?? 0) + quantity
      linesTotal += total_price
    }
    return { clientTxnId, amount, status, linesTotal, sold }
  })
}

/**
 * The reads follow one another and are no single snapshot, so the figures agree only if nobody
 * writes meanwhile. The stock stands under a name of its own, beside which the check puts one
 * entry for each register.
 */
export async function readBooks({ owner, menu }: Shop): Promise<Books> {
  const variations = owner.client.from('pos_variations').select('id, stock:stock_quantity')
  const { data: stocks } = await variations.throwOnError()
  return {
    tickets: await readTickets(owner, menu),
    payments: await readPayments(owner, menu),
    goneFromStock: { 'the backend': goneUnits(menu, stocks) },
  }
}
