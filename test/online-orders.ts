import type { Database } from '@/types/database'

import { operator } from './backend'

type OrderRow = Database['public']['Tables']['menu_order_inquiries']['Row']

/** As the storefront's server does: Fatma orders two sodas. */
export async function placeOnlineOrder(
  ownerId: string,
  ware: { itemId: string; variationId?: string },
  over: Partial<OrderRow> = {},
): Promise<OrderRow> {
  const row = {
    business_owner_id: ownerId,
    menu_slug: 'olive',
    customer_name: 'Fatma',
    line_items: [{ ...ware, name: 'Soda', quantity: 2, unitPrice: 1000 }],
    subtotal_amount: 2000,
    total_amount: 2000,
    ...over,
  }
  return (await operator().from('menu_order_inquiries').insert(row).select().single().throwOnError()).data
}

export const payOnline = (orderId: string, payment: object) =>
  operator()
    .from('menu_order_payments')
    .insert({ inquiry_id: orderId, payment_method: 'card', status: 'paid', amount: 2000, ...payment })
    .throwOnError()

/** The order's status, and all that names the order among its owner's tickets and payments. */
export async function readOnlineSale(orderId: string) {
  const backend = operator()
  const [order, tickets, payments] = await Promise.all([
    backend.from('menu_order_inquiries').select().eq('id', orderId).single().throwOnError(),
    backend
      .from('saved_orders')
      .select('*, items:saved_order_items(*)')
      .like('notes', `%Online order ${orderId}%`)
      .throwOnError(),
    backend
      .from('payments')
      .select('*, items:payment_items(*)')
      .eq('response_order_id', orderId)
      .throwOnError(),
  ])
  const { status, acknowledged_at } = order.data as OrderRow
  return { status, acknowledged_at, tickets: tickets.data, payments: payments.data }
}

/**
 * Spoils this register's next request that matches the pattern, such as "POST …/rest/v1/rpc/save_…": the database
 * refuses it, it is lost on its way, it is carried out but not answered, or the browser sends it again, as it does when
 * a connection breaks before the answer. `meanwhile` runs before that. `jest.restoreAllMocks` ends it.
 */
export function spoilNext(
  pattern: RegExp,
  fate: 'refused' | 'lost' | 'unanswered' | 'sent again',
  meanwhile?: () => PromiseLike<unknown>,
): void {
  const send = globalThis.fetch
  const spy = jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
    if (!pattern.test(`${request?.method} ${url} ${request?.body}`)) return send(url, request)
    spy.mockRestore()
    await meanwhile?.()
    if (fate === 'refused') return Response.json({ code: '42501', message: 'Refused' }, { status: 403 })
    if (fate === 'unanswered' || fate === 'sent again') await send(url, request)
    if (fate === 'sent again') return send(url, request)
    throw new TypeError('Network request failed')
  })
}
