/*
 * Runs the benches one after another, so that none slows down another. Those that import directly
 * share this process, and the rest are handed over by file name to be run with a backend. The
 * import of the variants must stay first, because the modules after it are resolved by its rule.
 */
import './node-variants'
import './settings'

import { measureCart } from './cart'
import { measureCatalogCommit } from './catalog-commit'
import { measureLibrary } from './library'
import { measureOfflineSale } from './offline-sale'
import { measureReport } from './report'
import { runWithBackend } from './with-backend'

async function main() {
  await measureCatalogCommit()
  await measureOfflineSale()
  await measureLibrary()
  await measureCart()
  await measureReport()
  await runWithBackend('start-traffic.ts')
  await runWithBackend('traffic.ts')
  await runWithBackend('history.ts')
  await runWithBackend('report-traffic.ts')
  await runWithBackend('item-import.ts')
  await runWithBackend('web-orders.ts')
  await runWithBackend('kitchen-orders.ts')
}

void main()
