/*
 * Holds what the category forms share: their values, the conversion from a category and the alert
 * for a failed write.
 */
import { showAlert } from '@/services/platform/device/alert'
import type { Category } from '@/types/catalog'
import { reasonOf } from '@/utils/errors'

export interface CategoryValues {
  name: string
  parent_id: string | null
  department_id: string | null
}

/**
 * Absent fields become an empty name or null, so a form never starts with undefined. `{ parent_id:
 * 'c1' }` gives an empty name, parent `c1` and no department.
 */
export const valuesOf = (category: Partial<Category> = {}): CategoryValues => ({
  name: category.name ?? '',
  parent_id: category.parent_id ?? null,
  department_id: category.department_id ?? null,
})

/** Returns false, which keeps a form open. */
export function alertFailure(verb: 'create' | 'update' | 'delete', error: unknown): false {
  showAlert('Error', `Failed to ${verb} category: ${reasonOf(error)}`)
  return false
}
