import { labelOfField, wordsOfValue } from '@/utils/field-words'

import { appEvents } from '../events'
import { bookkeepingFields, isSameField, type WaitingEdit } from './edit-conflicts'
import type { Row } from './rows'

const reasons = {
  overtaken: 'It was changed later, and that change stands.',
  gone: 'It was deleted meanwhile.',
  lost: 'What was chosen has been deleted. Please choose again.',
  refused: 'The backend does not accept it. Please make it again.',
}

const nameOf = (row: Row) => row.name ?? [row.first_name, row.last_name].filter(Boolean).join(' ')

interface GivenUpEdit extends WaitingEdit {
  operation: string
  /** The item of an edited variation. */
  item?: Row | null
}

/** The change in words for the staff, such as "Tea: Price 450, Category". */
function describe({ operation, data, base, item }: GivenUpEdit): string {
  const name = [item?.name, nameOf({ ...base, ...data })].filter(Boolean).join(', ') || 'A record'
  if (operation.toLowerCase() !== 'update') return `${name} (${operation.toLowerCase()})`
  const fields = Object.entries(data)
    .filter(([field]) => !bookkeepingFields.includes(field) && !(base && isSameField(field, data, base)))
    .map(([field, value]) => `${labelOfField(field)} ${wordsOfValue(field, value) ?? ''}`.trim())
  return `${name}: ${fields.join(', ')}`
}

/** Tells the staff about an edit made on this device that will not be sent any more. */
export const tellGivenUp = (edit: GivenUpEdit, reason: keyof typeof reasons): void =>
  appEvents.emit('EDIT_GIVEN_UP', `${describe(edit)}. ${reasons[reason]}`)
