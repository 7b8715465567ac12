import { queryRecords } from '@/services/platform/database/records'
import { ticketSyncService } from '@/services/sync/ticket-sync-service'

import { anItem, aVariation } from './catalog'
import { goOnline } from './owner-session'
import type { Shop } from './shop'
import { until } from './until'

/** Ten of it, for 1000 each. */
export async function stock(shop: Shop, name: string, is_taxable = true) {
  const here = { user_id: shop.userId, location_id: shop.locationId, track_stock: true }
  const id = await shop.add('pos_items', { ...here, name, is_taxable, price: 1000 })
  const variation = { ...here, item_id: id, name: 'Regular', price: 1000, stock_quantity: 10 }
  const variations = [aVariation({ ...variation, id: await shop.add('pos_variations', variation) })]
  return anItem({ id, name, is_taxable, track_stock: true, variations })
}

export function silence(): void {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
}

/** Ends when no ticket waits to be sent. */
export async function reconnect(): Promise<void> {
  await goOnline()
  silence()
  await until(async () => {
    await ticketSyncService.syncPendingTickets()
    const waiting = await Promise.all(
      ['saved_orders', 'pending_ticket_completions'].map((name) => queryRecords(name)),
    )
    return waiting.flat().length === 0
  })
}
