import { createDepartment } from '@/services/domain/department-service'
import { buildCategoryHierarchy } from '@/services/domain/pos-service/category-tree'
import { retryWithoutAnswer, readAll } from '@/services/domain/shared/backend-reads'
import { toFilters } from '@/services/domain/shared/scope'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { Category } from '@/types/catalog'
import { isNoAnswer } from '@/utils/errors'
import { tidyName } from '@/utils/tidy-name'

// Asks the backend alone, and throws when that fails. The catalog's usual functions would go on with this device's
// copies and outbox, and an item on the backend cannot refer to a category that waits in the outbox.

export interface UserAndLocation {
  userId: string
  locationId: string
}

/** Those of the location, the deactivated ones too. */
export const readItems = ({ userId, locationId }: UserAndLocation) =>
  readAll(() =>
    supabase
      .from('pos_items')
      .select(
        `id, name, description, price, barcode, track_stock, category_id, department_id, is_active,
         category:pos_categories(name, is_active),
         variations:pos_variations(id, name, price, barcode, stock_quantity, track_stock, is_default, is_active)`,
      )
      .match({ user_id: userId, location_id: locationId }),
  )

export type StoredItem = Awaited<ReturnType<typeof readItems>>[number]

type Named = Pick<Category, 'id' | 'name'>

export type NameBook = ReturnType<typeof openNameBook>

export const keyOf = (name: string) => tidyName(name).toLowerCase()

/** Returns the id for a name, and creates what is missing. If several have the name, the last one counts. */
function openNameBook(existing: readonly Named[], create: (row: Named) => PromiseLike<unknown>) {
  const ids = new Map(existing.map(({ id, name }) => [keyOf(name), id]))
  // A later row tries again under the same id: the first try may only have lost its answer.
  const drawn = new Map<string, Named>()
  let created = 0
  return {
    countCreated: () => created,
    /** Undefined when the backend refuses the name. Throws without an answer: the item would lose its category. */
    async idOf(name: string | undefined): Promise<string | undefined> {
      if (!name) return undefined
      const key = keyOf(name)
      if (ids.has(key)) return ids.get(key)
      const row = drawn.get(key) ?? { id: randomUUID(), name }
      drawn.set(key, row)
      try {
        await retryWithoutAnswer(() => create(row))
        ids.set(key, row.id)
        created++
      } catch (error) {
        if (isNoAnswer(error)) throw error
        console.error(`[ItemImport] Could not create "${name}":`, error)
      }
      return ids.get(key)
    },
  }
}

const deepestFirst = (level: Category[]): Category[] =>
  level.length === 0
    ? []
    : [...deepestFirst(level.flatMap(({ subcategories }) => subcategories ?? [])), ...level]

/** A name means the highest category of the tree that has it; on one level, an active one before the others. */
export async function readCategories({ userId, locationId }: UserAndLocation): Promise<NameBook> {
  const own = { user_id: userId, location_id: locationId }
  const rows = await readAll(() => supabase.from('pos_categories').select('*').match(own).order('is_active'))
  return openNameBook(deepestFirst(buildCategoryHierarchy(rows)), (row) =>
    supabase
      .from('pos_categories')
      .upsert({ ...row, ...own })
      .throwOnError(),
  )
}

export async function readDepartments(scope: UserAndLocation): Promise<NameBook> {
  const filters = toFilters({ ...scope, includeInactive: true })
  const rows = await readAll(() =>
    supabase.from('pos_departments').select('id, name').match(filters).order('is_active'),
  )
  return openNameBook(rows, createDepartment)
}
