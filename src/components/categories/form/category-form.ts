import { showAlert } from '@/services/platform/device/alert'
import type { Category } from '@/types/catalog'
import { reasonOf } from '@/utils/errors'

export interface CategoryValues {
  name: string
  parent_id: string | null
  department_id: string | null
}

export const valuesOf = (category: Partial<Category> = {}): CategoryValues => ({
  name: category.name ?? '',
  parent_id: category.parent_id ?? null,
  department_id: category.department_id ?? null,
})

/** Only what the user has changed: the rest stays as it is stored, whatever the form knew of it. */
export const changesOf = (before: CategoryValues, after: CategoryValues): Partial<CategoryValues> => ({
  ...(after.name !== before.name && { name: after.name }),
  ...(after.parent_id !== before.parent_id && { parent_id: after.parent_id }),
  ...(after.department_id !== before.department_id && { department_id: after.department_id }),
})

/** Answers false, which keeps a form open. */
export function alertFailure(verb: 'create' | 'update' | 'delete', error: unknown): false {
  showAlert('Error', `Failed to ${verb} category: ${reasonOf(error)}`)
  return false
}
