import './node-variants'
import './database'
import '../test/register-settings'

import { catchUpCatalog } from '@/services/app/catalog-catch-up'
import { clearCatalogFetchCounters, getCatalogFetchCounters } from '@/services/app/catalog-snapshot-service'
import { subscribeToCatalogChanges } from '@/services/app/feeds/catalog'
import { importItems } from '@/services/app/item-import'
import { readImportFile } from '@/services/domain/item-import/import-file'
import { TEMPLATE_COLUMNS } from '@/services/domain/item-import/template'
import { offerFile } from '@/services/platform/device/files.node'
import { writeWorkbook } from '@/services/platform/workbook'
import { pause } from '@/utils/time'

import { signInToShop } from '../test/shop'

// Runs in its own process: the register's client reads the backend's address as soon as it is loaded.

const rows = Array.from({ length: 2000 }, (_, index) => [
  ...[`Item ${index}`, 'Freshly made every morning', 1000, '', 10, true, `Shelf ${index % 60}`, 'Kitchen'],
  ...['Regular', 1000, `${6e12 + index}`, 10, true],
  ...(index % 2 ? ['Large', 1500, `${7e12 + index}`, 5, true] : []),
])

async function main() {
  const { log } = console
  console.log = () => undefined
  // The timers of the tests' helpers do not keep a program alive.
  setInterval(() => undefined, 1000)
  const shop = await signInToShop()
  subscribeToCatalogChanges(shop)
  await catchUpCatalog(shop.userId, shop.locationId)
  clearCatalogFetchCounters()
  const file = offerFile(
    'items.xlsx',
    await writeWorkbook([{ name: 'Items', rows: [TEMPLATE_COLUMNS, ...rows] }]),
  )

  const begun = performance.now()
  await readImportFile(file, shop.userId)
  const read = performance.now()
  const { success } = await importItems({ file, overwrite: false })
  const seconds = ((performance.now() - read) / 1000).toFixed(1)
  // A refresh that the feed still owed would begin in this time.
  await pause(3000)
  log(
    `Import ${success.toLocaleString('en')} items from XLSX with the feed live: ${seconds} s, of which reading the file ` +
      `${(read - begun).toFixed(0)} ms; catalog refreshes: ${getCatalogFetchCounters().started} (aim: 1)`,
  )
  process.exit(0)
}

void main()
