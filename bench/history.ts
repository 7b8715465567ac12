import './node-variants'
import './database'
import '../test/register-settings'

import { readHistoryPage } from '@/services/domain/transactions/history'
import { safeExecuteQuery, updateCurrentUserId } from '@/services/platform/database/engine'
import { inChunks, insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { signUpOwner } from '../test/backend'
import { aPayment } from '../test/sales'
import { medianTimeOf } from './measure'

// Runs in its own process: the register's client reads the backend's address as soon as it is loaded. One shop grows,
// on the backend and on the device: with two shops side by side, a read of all rows would look the same for both.

const locationId = randomUUID()
const WAITING = 3

async function addSales(user_id: string, from: number, to: number) {
  const sales = Array.from({ length: to - from }, (_, index) => ({
    reference: `SALE-${from + index}`,
    api_source: 'TERMINAL',
    amount: 3000,
    payment_status: 'completed',
    callback_status: 'Success',
    created_at: new Date(Date.now() - (from + index) * 300_000).toISOString(),
    location_id: locationId,
    user_id,
  }))
  for (const some of inChunks(sales)) {
    const { data } = await supabase.from('payments').insert(some).select('id').throwOnError()
    const lines = data.map(({ id }) => ({ payment_id: id, price_per_unit: 3000, total_price: 3000 }))
    await supabase.from('payment_items').insert(lines).throwOnError()
    const copies = some.map((sale) => aPayment({ ...sale, sync_status: 'synced' }))
    await writeTransaction((tx) => insertRows(tx, 'payments', copies))
  }
  await safeExecuteQuery("UPDATE payments SET sync_status = 'pending' WHERE id <= ?", [WAITING])
}

const firstPage = (online: boolean) => async () => {
  const { payments } = await readHistoryPage({ teamMemberId: null, locationId, searchQuery: '', online }, 0)
  if (payments.length !== (online ? 20 : WAITING)) throw new Error(`A first page of ${payments.length} sales`)
}

const timeFirstPages = async () => ({
  online: await medianTimeOf(firstPage(true)),
  offline: await medianTimeOf(firstPage(false)),
})

async function main() {
  const { log } = console
  console.log = () => undefined
  // The timers of the tests' helpers do not keep a program alive.
  setInterval(() => undefined, 1000)
  const owner = await signUpOwner()
  await supabase.auth.signInWithPassword(owner)
  updateCurrentUserId(owner.userId)

  await addSales(owner.userId, 0, 100)
  const few = await timeFirstPages()
  await addSales(owner.userId, 100, 100_000)
  const many = await timeFirstPages()
  for (const way of ['online', 'offline'] as const) {
    const cost = `${many[way].toFixed(1)} ms, ${(many[way] / few[way]).toFixed(2)} × 100 sales`
    log(`The first page of the history of 100,000 sales, ${way}: ${cost} (aim: the same)`)
  }
  process.exit(0)
}

void main()
