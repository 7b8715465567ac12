import { randomUUID } from 'node:crypto'

import type { TransactionLine, TransactionRecord } from '@/types/transaction'

import type { Shop } from './shop'

export const aSoldLine = (over: Partial<TransactionLine> = {}): TransactionLine => ({
  id: randomUUID(),
  itemName: 'Soda',
  quantity: 1,
  price_per_unit: 1000,
  total_price: 1000,
  ...over,
})

const aSale = () => ({
  reference: `SALE-${randomUUID().slice(0, 8)}`,
  api_source: 'TERMINAL',
  payment_method: 'cash',
  payment_status: 'completed',
  amount: 1000,
})

export const aTransaction = (over: Partial<TransactionRecord> = {}): TransactionRecord => ({
  ...aSale(),
  id: 1,
  created_at: '2025-03-15T12:00:00.000Z',
  items: [],
  ...over,
})

/** Sales that another register of the shop has sent. Gives their ids. */
export async function sellElsewhere({ client, locationId }: Shop, ...sales: object[]): Promise<number[]> {
  const rows = sales.map((sale) => ({ ...aSale(), location_id: locationId, ...sale }))
  const { data } = await client
    .from('payments')
    .insert(rows, { defaultToNull: false })
    .select('id')
    .throwOnError()
  return data.map(({ id }) => id)
}
