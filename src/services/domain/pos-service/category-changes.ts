import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import {
  getCurrentUserId,
  getRecordById,
  insertRecord,
  updateRecord,
} from '@/services/platform/database/records'
import { isOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Category } from '@/types/catalog'
import type { Database } from '@/types/database'

import { repeatDeletion, trySendEdit } from './accepted-changes'
import { cacheRows, fromLocalRows, generateUUID } from '@/services/domain/shared/catalog-copies'
import type { Edit } from '@/utils/changes'
import { logFailure } from '@/utils/errors'

type CategoryTable = Database['public']['Tables']['pos_categories']
type CategoryEdit = Edit<CategoryTable['Update']>

// Offline, or when the backend does not take it, a new or changed category waits in the outbox

async function sendNewCategory(row: CategoryTable['Insert']): Promise<Category | null> {
  const { data, error } = await supabase.from('pos_categories').insert(row).select().single()
  if (error) console.error('Error creating category in Supabase:', error)
  else await cacheRows('pos_categories', [data])
  return data
}

export async function createCategory(fields: CategoryTable['Insert']): Promise<Category> {
  const online = await isOnline()
  const now = new Date().toISOString()
  const row = {
    ...fields,
    id: fields.id || generateUUID(),
    user_id: fields.user_id ?? (await getCurrentUserId()) ?? undefined,
    location_id: fields.location_id || getCurrentLocationId(),
    created_at: now,
    updated_at: now,
  }
  const sent = online ? await sendNewCategory(row) : null
  if (sent) return sent

  console.log(
    online
      ? 'Saving category to local database after Supabase failure'
      : 'Offline mode: saving category to local database only',
  )
  const saved = await insertRecord('pos_categories', { is_active: true, ...row })
  if (!saved) throw new Error('Failed to create category: database error')
  return saved as Category
}

async function findLocalCategory(id: string): Promise<Category | undefined> {
  const row = await getRecordById('pos_categories', id)
  return fromLocalRows<Category>('pos_categories', row ? [row] : [])[0]
}

async function changeLocalCategory(id: string, { changed, loaded }: CategoryEdit) {
  if (await findLocalCategory(id)) {
    const changes = { ...changed, updated_at: new Date().toISOString() }
    return (await updateRecord('pos_categories', id, changes, loaded)) && findLocalCategory(id)
  }
  console.error('Category not found in local database for update')
  return null
}

/** Categories in a loop would be in no tree, and so vanish from the sale screen. */
async function refuseLoop(id: string, parentId?: string | null) {
  const passed = new Set<string>()
  for (
    let above = parentId;
    above && !passed.has(above);
    above = (await findLocalCategory(above))?.parent_id
  ) {
    if (above === id) throw new Error('A category cannot be nested under itself.')
    passed.add(above)
  }
}

/** Returns the whole category as it is afterwards. */
export async function updateCategory(id: string, edit: CategoryEdit): Promise<Category> {
  await refuseLoop(id, edit.changed.parent_id)
  const online = await isOnline()
  const sent = online ? await trySendEdit('pos_categories', id, edit) : null
  if (sent) return sent

  console.log(
    online
      ? 'Updating category in local database after Supabase failure'
      : 'Offline mode: updating category in local database only',
  )
  const saved = await changeLocalCategory(id, edit)
  if (!saved) throw new Error('Failed to update category: database error')
  return saved
}

// Backend only

export class CategoryInUseError extends Error {
  /** The backend's own code for a row that is in use. */
  readonly code = '23503'
  readonly usedBy: 'items' | 'subcategories'

  constructor(count: number, usedBy: 'items' | 'subcategories') {
    super(`Cannot delete category with ${count} ${usedBy}. Please reassign or delete these ${usedBy} first.`)
    this.usedBy = usedBy
  }
}

const exactly = { count: 'exact', head: true } as const

type Count = PromiseLike<{ count: number | null; error: { message: string } | null }>

async function countOf(counting: Count, what: string): Promise<number> {
  const { count, error } = await counting
  if (error) throw new Error(`Failed to check ${what}: ${error.message}`)
  return count ?? 0
}

const countSubcategories = (id: string) =>
  countOf(supabase.from('pos_categories').select('id', exactly).eq('parent_id', id), 'subcategories')

export async function refuseWithSubcategories(id: string): Promise<void> {
  const subcategories = await countSubcategories(id)
  if (subcategories) throw new CategoryInUseError(subcategories, 'subcategories')
}

/** Call it only for a category that was just found empty. */
export async function deleteEmptyCategory(id: string): Promise<void> {
  const { error } = await supabase.from('pos_categories').delete().eq('id', id)
  if (error) throw new Error(`Failed to delete category: ${error.message}`)
  await repeatDeletion('pos_categories', id)
}

/** Items and subcategories count also when they are inactive. */
export const deleteCategory = (id: string): Promise<void> =>
  logFailure('Error in deleteCategory:', async () => {
    const [items, subcategories] = await Promise.all([
      countOf(supabase.from('pos_items').select('id', exactly).eq('category_id', id), 'category items'),
      countSubcategories(id),
    ])
    if (items) throw new CategoryInUseError(items, 'items')
    if (subcategories) throw new CategoryInUseError(subcategories, 'subcategories')
    await deleteEmptyCategory(id)
  })
