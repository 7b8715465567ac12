import { goOnline, openShop, signInNewOwner } from './owner-session'

import { randomUUID } from 'node:crypto'

import { ticketService } from '@/services/domain/ticket-service'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import type { TicketLineInput, TicketRecord, TicketSaveInput, TicketStatus } from '@/types/ticket'

import { aSoda, type Soda, stockOnBackend } from './soda'

// Import this file before anything of the app

const unsent = [
  'saved_orders',
  'saved_order_items',
  'pending_ticket_completions',
  'pending_ticket_structure_ops',
  'ticket_action_events',
]

/** Call it at the top of a test file: an owner who sells soda, and for each test a location without tickets. */
export function setUpTicketShop() {
  const shop = { userId: '', locationId: '', soda: {} as Soda }
  beforeAll(async () => {
    shop.userId = await signInNewOwner()
    shop.soda = aSoda(shop.userId)
    await stockOnBackend(shop.soda)
  })
  beforeEach(() => {
    shop.locationId = openShop()
    for (const method of ['warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  })
  afterEach(async () => {
    for (const table of unsent) await safeExecuteQuery(`DELETE FROM ${table}`)
    await goOnline()
  })
  afterAll(() => supabase.auth.signOut({ scope: 'local' }))

  /** Two sodas, as the cart hands them over. */
  const aLine = (over: Partial<TicketLineInput> = {}) => ({
    item_id: shop.soda.item.id,
    variation_id: shop.soda.variation.id,
    name: 'Soda',
    variationInfo: { name: 'Regular' },
    quantity: 2,
    price: 1000,
    totalPrice: 2000,
    ...over,
  })

  const anInput = (over: Partial<TicketSaveInput> = {}): TicketSaveInput => ({
    id: randomUUID(),
    userId: shop.userId,
    locationId: shop.locationId,
    ticketName: 'Table 4',
    totalAmount: 2000,
    items: [aLine()],
    ...over,
  })

  /** A ticket that the backend has, and the read cache too. */
  async function openTicket(over: Partial<TicketSaveInput> = {}) {
    const input = anInput(over)
    await ticketService.saveTicketOnline(input)
    return input
  }

  const list = (status: TicketStatus = 'active') =>
    ticketService.fetchTicketsByStatusCacheFirst(shop.userId, status)
  const listIds = async (status?: TicketStatus) => (await list(status)).map(({ id }) => id)

  async function addMember(preferred_name: string): Promise<string> {
    const pin_code = String(1000 + memberCount++)
    const member = { id: randomUUID(), business_owner_id: shop.userId, preferred_name, pin_code }
    await supabase.from('team_members').insert(member).throwOnError()
    return member.id
  }

  return { shop, aLine, anInput, openTicket, list, listIds, addMember }
}

let memberCount = 0

export async function readBackendTicket(id: string) {
  const ticket = supabase.from('saved_orders').select('*, items:saved_order_items(*)').eq('id', id)
  return (await ticket.order('line_no', { referencedTable: 'items' }).single().throwOnError()).data
}

/** As another register would. */
export const changeElsewhere = (
  id: string,
  changes: Partial<
    Pick<TicketRecord, 'status' | 'bill_print_count' | 'discount_amount' | 'total_amount' | 'assigned_to'>
  >,
) => supabase.from('saved_orders').update(changes).eq('id', id).throwOnError()

/** The backend does what the next request asks, but its answer never arrives. */
export function loseNextAnswer(): void {
  const send = globalThis.fetch
  jest.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    await send(...request)
    throw new TypeError('Network request failed')
  })
}
