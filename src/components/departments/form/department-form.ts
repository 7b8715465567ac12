/*
 * Holds what the create and edit forms share: the name rule, the step from entries to stored
 * values, and the alerts.
 */
import type { FieldErrors } from 'react-hook-form'

import { showAlert } from '@/services/platform/device/alert'
import { reasonOf } from '@/utils/errors'

export interface DepartmentFormValues {
  name: string
  description: string
}

export const NAME_MISSING = 'Please enter a department name'

/**
 * For react-hook-form a returned string is the error message and true means valid.
 */
export const NAME_RULES = { validate: (name: string) => name.trim() !== '' || NAME_MISSING }

/**
 * "  Bar " is stored as "Bar", and a blank description as null.
 */
export const toPayload = ({ name, description }: DepartmentFormValues) => ({
  name: name.trim(),
  description: description.trim() || null,
})

export const alertInvalid = ({ name }: FieldErrors<DepartmentFormValues>) =>
  showAlert('Validation Error', name?.message)

/** False keeps the form open, with its entries. */
export function alertFailure(verb: 'create' | 'update', error: unknown): false {
  showAlert('Error', `Failed to ${verb} department: ${reasonOf(error)}`)
  return false
}
