/*
 * Times the aggregation of made-up payments into a three-month report, and then how long that work
 * keeps a timer from running. The sales are built before the timed function is returned, so their
 * making is not part of the measure. The same work is used for the comparison with the smaller
 * baseline and for the wait.
 */
import { processDataForFilters } from '@/services/domain/reports/aggregate'
import { filterFromPreset } from '@/services/domain/reports/filter'

import { aReportLine, aReportSale, reportNoon, someReportRows } from '../test/reports'
import { measure } from './measure'

const menuSize = 500
const menu = Array.from({ length: menuSize }, (_, index) => String(index))

const rows = someReportRows({
  items: new Map(menu.map((id) => [`item-${id}`, { name: id, category_id: 'food', department_id: 'bar' }])),
  variations: new Map(
    menu.map((id) => [`size-${id}`, { name: 'Large', item_id: `item-${id}`, is_default: false }]),
  ),
})

/**
 * Sales go back from reportNoon in steps of five minutes, so 20,000 reach about 69 days. Every
 * fourth has a customer, and lines walk through the menu: sale 167 takes sizes 1, 2 and 3.
 */
const salesOf = (length: number) =>
  Array.from({ length }, (_, index) =>
    aReportSale({
      amount: 2900,
      discount_amount: 100,
      customer_id: index % 4 ? null : `customer-${index % 1000}`,
      created_at: new Date(reportNoon.getTime() - index * 300_000).toISOString(),
      lines: [0, 1, 2].map((line) => aReportLine({ variation_id: `size-${(index * 3 + line) % menuSize}` })),
    }),
  )

/** The longest that a touch would have waited during the work. */
async function longestWaitIn(work: () => Promise<void>): Promise<number> {
  let [longest, last] = [0, performance.now()]
  // The timer wants a turn each millisecond but gets none while the work holds the thread, so the
  // gap between two ticks is the wait.
  function tick() {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }
  const timer = setInterval(tick, 1)
  await work()
  clearInterval(timer)
  // The work may end before the timer gets another turn; this call counts that last gap.
  tick()
  return longest
}

export async function measureReport() {
  const filter = filterFromPreset('3m', reportNoon)
  const aggregating = (count: number) => {
    const sales = salesOf(count)
    const place = { locationId: 'here', onlyMemberId: null, cutoff: '00:00', timezone: 'UTC' }
    return async () => void (await processDataForFilters(filter, sales, rows, place, { now: reportNoon }))
  }
  const work = aggregating(20_000)
  await measure({
    name: 'Aggregate a report of 20,000 payments of 3 lines',
    work,
    baseline: { name: '2,000 payments', work: aggregating(2000) },
    aim: 12,
  })
  console.log(`The longest wait of a touch meanwhile: ${(await longestWaitIn(work)).toFixed(1)} ms`)
}
