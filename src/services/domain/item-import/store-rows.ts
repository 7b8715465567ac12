import { createItem, type ItemInput } from '@/services/domain/pos-service/create-item'
import { isNoAnswer, reasonOf } from '@/utils/errors'
import { uuidOf } from '@/utils/uuid-of'

import type { ItemBook } from './item-book'
import { againWithoutAnswer, type NameBook } from './library'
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
  items: ItemBook
  categories: NameBook
  departments: NameBook
}

async function storeItem(item: ImportedItem, { locationId, items, categories, departments }: Destination) {
  const { id, isStored } = items.draw(item)
  if (!isStored) {
    const { categoryName, departmentName, variations, barcode, ...fields } = item
    const given =
      variations.length > 0 ? variations : [{ name: 'Regular', price: item.price, barcode, is_default: true }]
    const input: ItemInput = {
      ...fields,
      id,
      location_id: locationId,
      // Those that replace others are switched on together, when all are there.
      is_active: items.replacedIds.length === 0,
      category_id: await categories.idOf(categoryName),
      department_id: await departments.idOf(departmentName),
      // A variation's code leads to that variation, any other one to the choice between them.
      barcode: given.some((variation) => variation.barcode === barcode) ? null : barcode,
      variations: given.map((variation, index) => ({ ...variation, id: uuidOf(`${id}:${index}`) })),
    }
    await againWithoutAnswer(() => createItem(input, { isExact: true }))
  }
  items.enter(item, id)
}

/**
 * One after the other. When the connection is gone the rest fail at once, instead of each after its time limit. Items
 * that replace others are of no use in part: there it throws.
 */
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
        if (isNoAnswer(error) && destination.items.replacedIds.length > 0) throw error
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
