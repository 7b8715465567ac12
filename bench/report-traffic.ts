/*
 * Measures how many requests, how much data and how much time a sales report over a year costs the
 * register. The wrapped fetch adds to module counters, while main opens a shop, inserts 20,000
 * cash sales spread over the range of the filter and then visits one and the same report four
 * times, the last time after one more sale. Each visit resets the counters, so visits must run one
 * after another, and the shop and its sales must be in place before the first.
 */
import './node-variants'
import './database'
import '../test/register-settings'

import { businessDaysOf, filterFromPreset } from '@/services/domain/reports/filter'
import { createLiveReport } from '@/services/domain/reports/live-report'
import { inChunks } from '@/services/platform/database/rows'
import { supabase } from '@/services/platform/supabase'
import { randomUUID } from '@/services/platform/device/random'

import { signUpOwner } from '../test/backend'

// Runs in its own process: the register's client reads the backend's address as soon as it is loaded. Counts addresses,
// bodies and answers, uncompressed, but no headers.

const SALES = 20_000
const traffic = { requests: 0, bytes: 0 }

const send = globalThis.fetch
// The size is read from a clone because a body can be consumed once, and the caller still needs
// its own. Counting starts after the whole answer has arrived, so a call that throws adds nothing.
globalThis.fetch = async (address, options) => {
  const answer = await send(address, options)
  const { byteLength } = await answer.clone().arrayBuffer()
  traffic.requests++
  traffic.bytes += Buffer.byteLength(`${address}${options?.body ?? ''}`) + byteLength
  return answer
}

const yearAgo = filterFromPreset('last-year')

const menu = Array.from({ length: 100 }, () => ({ id: randomUUID(), name: 'Large', price: 1000 }))

async function openShop() {
  const owner = await signUpOwner()
  await supabase.auth.signInWithPassword(owner)
  const item = { id: randomUUID(), name: 'Soda', price: 1000 }
  await supabase.from('pos_items').insert(item).throwOnError()
  const variations = menu.map((variation) => ({ ...variation, item_id: item.id }))
  await supabase.from('pos_variations').insert(variations).throwOnError()
  return owner
}

async function sell(count: number) {
  const span = yearAgo.endDate.getTime() - yearAgo.startDate.getTime()
  // Each sale lies in the middle of its share of the span: four sales over eight days fall on days
  // 1, 3, 5 and 7. None touches an end of the filter, and a count of 1 lands halfway.
  const sales = Array.from({ length: count }, (_, index) => ({
    reference: randomUUID(),
    api_source: 'TERMINAL',
    payment_method: 'cash',
    amount: 3000,
    created_at: new Date(yearAgo.startDate.getTime() + (span * (index + 0.5)) / count).toISOString(),
  }))
  for (const some of inChunks(sales)) {
    const { data } = await supabase.from('payments').insert(some).select('id').throwOnError()
    // The payment's numeric id picks three neighbouring variations, wrapping at the end of the
    // menu: id 199 takes entries 99, 0 and 1. Three lines of 1000 add up to the payment's 3000.
    const lines = data.flatMap(({ id: payment_id }) =>
      [0, 1, 2].map((line) => ({
        payment_id,
        total_price: 1000,
        variation_id: menu[(payment_id + line) % menu.length]!.id,
      })),
    )
    await supabase.from('payment_items').insert(lines).throwOnError()
  }
}

async function main() {
  // Keep the real log before it is silenced, so that the results still reach the terminal.
  const { log } = console
  console.log = () => undefined
  // The timers of the tests' helpers do not keep a program alive.
  setInterval(() => undefined, 1000)
  const { userId } = await openShop()
  await sell(SALES)

  const place = { userId, locationId: null, onlyMemberId: null }
  const report = createLiveReport({ ...place, ...businessDaysOf() }, yearAgo)
  async function measureVisit(name: string) {
    Object.assign(traffic, { requests: 0, bytes: 0 })
    const start = performance.now()
    // Time runs from following the report until the filter's promise settles; leaving comes after
    // the clock is read.
    const leave = report.follow()
    await report.setFilter(yearAgo)
    const seconds = ((performance.now() - start) / 1000).toFixed(2)
    leave()
    const { length } = report.store.getState().figures.countedPayments
    const cost = `${traffic.requests} requests, ${(traffic.bytes / 1000).toFixed(0)} KB, ${seconds} s`
    log(`A report of a year, ${length.toLocaleString('en')} sales of 3 lines, ${name}: ${cost}`)
  }
  await measureVisit('the first visit')
  await measureVisit('the second')
  await measureVisit('the third')
  await sell(1)
  await measureVisit('after one more sale')
  process.exit(0)
}

void main()
