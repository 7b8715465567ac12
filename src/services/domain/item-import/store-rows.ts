import { createItem, type ItemInput } from '@/services/domain/pos-service/create-item'
import { randomUUID } from '@/services/platform/device/random'
import { isNoAnswer, reasonOf } from '@/utils/errors'

import type { NameBook } from './library'
import type { ImportedItem, MappedRow, RowFailure } from './row-mapping'

export interface ImportResults {
  success: number
  failed: number
  total: number
  /** In the order of the file. */
  failedItems: RowFailure[]
  categoriesCreated: number
  departmentsCreated: number
}

export interface ImportProgress {
  done: number
  total: number
}

interface Destination {
  locationId: string
  categories: NameBook
  departments: NameBook
}

async function storeItem(
  { categoryName, departmentName, ...item }: ImportedItem,
  { locationId, categories, departments }: Destination,
) {
  const input: ItemInput = {
    ...item,
    id: randomUUID(),
    location_id: locationId,
    category_id: await categories.idOf(categoryName),
    department_id: await departments.idOf(departmentName),
  }
  try {
    await createItem(input)
  } catch (error) {
    if (!isNoAnswer(error)) throw error
    // Under its id, this completes whatever the first try has stored.
    await createItem(input)
  }
}

/** One after the other. When the connection is gone the rest fail at once, instead of each after its time limit. */
export async function storeRows(
  rows: readonly MappedRow[],
  destination: Destination,
  onProgress?: (progress: ImportProgress) => void,
): Promise<ImportResults> {
  const total = rows.length
  const failedItems: RowFailure[] = []
  let cutOff: string | undefined
  for (const [done, { item, failure }] of rows.entries()) {
    if (failure) failedItems.push(failure)
    else if (cutOff) failedItems.push({ name: item.name, reason: cutOff })
    else {
      onProgress?.({ done, total })
      await storeItem(item, destination).catch((error) => {
        const reason = reasonOf(error, 'Failed to create item')
        failedItems.push({ name: item.name, reason })
        if (isNoAnswer(error)) cutOff = reason
      })
    }
  }
  onProgress?.({ done: total, total })
  return {
    success: total - failedItems.length,
    failed: failedItems.length,
    total,
    failedItems,
    categoriesCreated: destination.categories.countCreated(),
    departmentsCreated: destination.departments.countCreated(),
  }
}
