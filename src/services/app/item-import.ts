import { readImportFile } from '@/services/domain/item-import/import-file'
import { openItemBook } from '@/services/domain/item-import/item-book'
import { readCategories, readDepartments, readItems } from '@/services/domain/item-import/library'
import {
  type ImportProgress,
  type ImportResults,
  isCutOff,
  storeRows,
} from '@/services/domain/item-import/store-rows'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { retryWithoutAnswer } from '@/services/domain/shared/backend-reads'
import { randomUUID } from '@/services/platform/device/random'
import { isOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { PickedFile } from '@/types/files'
import { isNoAnswer } from '@/utils/errors'
import { numberFormat } from '@/utils/number-format'

import { holdCatalogRefreshes, readOwnChanges } from './catalog-catch-up'

interface ItemImport {
  file: PickedFile
  /** Replaces the location's items by those of the file. */
  overwrite: boolean
  onProgress?: (progress: ImportProgress) => void
}

type Replacement = Database['public']['Functions']['replace_items']['Args']

async function findPlace() {
  if (!(await isOnline())) throw new Error('No connection. Check your network and try again.')
  const { data, error } = await supabase.auth.getUser()
  if (!data.user) throw isNoAnswer(error) ? error : new Error('User not authenticated')
  const locationId = getCurrentLocationId()
  if (!locationId) throw new Error('No location is selected.')
  return { userId: data.user.id, locationId }
}

/** Ends an import of another register: the backend refuses the rest of it. What that has stored so far is read next. */
async function begin(locationId: string): Promise<string> {
  const run = randomUUID()
  await retryWithoutAnswer(() =>
    supabase.rpc('begin_item_import', { p_location_id: locationId, p_run: run }).throwOnError(),
  )
  return run
}

/** Takes one request: if the connection fails, the catalog is as it was. */
async function replaceItems(replacement: Replacement) {
  const request = () => supabase.rpc('replace_items', replacement).throwOnError()
  await retryWithoutAnswer(request).catch((error) => {
    console.error('[ItemImport] The old items could not be replaced:', error)
    throw isCutOff(error) ? error : new Error('Could not clear existing items before import')
  })
}

const STILL_SOLD = 'Items that are not in the file are still for sale, because some rows could not be read.'

const describeLeftOut = (count: number) =>
  count === 1
    ? '1 item is no longer for sale: the file does not have it.'
    : `${numberFormat().format(count)} items are no longer for sale: the file does not have them.`

async function fillCatalog({ file, overwrite, onProgress }: ItemImport): Promise<ImportResults> {
  // All that can stop the import comes before its first change.
  const place = await findPlace()
  const { userId, locationId } = place
  const { rows, unreadColumns } = await readImportFile(file, userId)
  const run = await begin(locationId)
  const [categories, departments, existingItems] = await Promise.all([
    readCategories(place),
    readDepartments(place),
    readItems(place),
  ])
  const given = rows.flatMap(({ item }) => item ?? [])
  const items = openItemBook(existingItems, given, overwrite)

  return holdCatalogRefreshes(async () => {
    const results = await storeRows(rows, { run, locationId, items, categories, departments }, onProgress)
    if (unreadColumns.length > 0) results.notes.push(`Columns not read: ${unreadColumns.join(', ')}`)
    if (overwrite && results.success > 0) {
      const leftOut = items.listLeftOut(results.failedItems)
      // Each of them may be what the row means.
      const areKept = results.failedItems.some(({ isUnread }) => isUnread)
      await replaceItems({ ...items.replacement, p_old_ids: areKept ? [] : leftOut, p_run: run })
      if (leftOut.length > 0) results.notes.push(areKept ? STILL_SOLD : describeLeftOut(leftOut.length))
    }
    await readOwnChanges(userId, locationId).catch((error) =>
      console.warn('[ItemImport] The catalog could not be read afterwards:', error),
    )
    return results
  })
}

// A run outlives its screen when another operator takes over the register.
let isRunning = false

/** Fills the current location's catalog from a spreadsheet, and brings the result onto the screens. */
export async function importItems(request: ItemImport): Promise<ImportResults> {
  if (isRunning) throw new Error('Another import is still running.')
  isRunning = true
  try {
    return await fillCatalog(request)
  } finally {
    isRunning = false
  }
}
