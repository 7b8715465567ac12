import type { SyncQueueItem } from './engine'
import type { Row } from './rows'

/** A change that was made on this device and waits to be sent. */
export interface WaitingEdit {
  data: Row
  /** The device's row before the edit. Missing when the device did not have it. */
  base?: Row | null
}

const timeOf = (value: unknown) => (typeof value === 'string' ? Date.parse(value) : NaN)

/** False when either time is missing. */
export const isLater = (time: unknown, other: unknown): boolean => timeOf(time) > timeOf(other)

/** On this device flags are 0 or 1, and a missing cost may be 0. */
function comparable(field: string, value: unknown) {
  if (typeof value === 'boolean') return Number(value)
  return value === '' || value == null ? (field === 'cost_price' ? 0 : null) : value
}

export const isSameField = (field: string, one: Row, other: Row): boolean =>
  comparable(field, one[field]) === comparable(field, other[field])

export const bookkeepingFields = ['id', 'created_at', 'updated_at', 'sync_status']

/**
 * Compares a waiting edit with the backend's row, field by field. The later change wins. The row's time alone does
 * not tell which that is, since every sale moves it. So a field is only overtaken when the backend's value also
 * differs from the one before the edit.
 */
export function judgeEdit(table: string, { data, base }: WaitingEdit, backend: Row) {
  const isOlder = isLater(backend.updated_at, data.updated_at)
  const isVariation = table === 'pos_variations'
  const standing: Row = {}
  const overtaken: Row = {}
  for (const [field, value] of Object.entries(data)) {
    if (bookkeepingFields.includes(field)) continue
    const isCount = isVariation && field === 'stock_quantity'
    const start = base && field in base ? base : null
    // Forms save whole rows. A field that was not changed here must not undo a change made elsewhere. A counted stock
    // always applies, also when the count found what was expected.
    if (start && !isCount && isSameField(field, data, start)) continue
    const isChangedThere = start ? !isSameField(field, backend, start) : isCount || !isVariation
    if (!isOlder || !isChangedThere) standing[field] = value
    // The backend may have the same value because it has this very edit, and its answer was lost.
    else if (!isSameField(field, data, backend)) overtaken[field] = value
  }
  return { standing, overtaken }
}

/** Whether to compare the edit field by field. Edits from earlier versions may lack the row before the edit. */
export const isJudgedByField = ({ table_name, base }: Pick<SyncQueueItem, 'table_name' | 'base'>): boolean =>
  Boolean(base) || table_name === 'pos_items' || table_name === 'pos_variations'

/** Whether the edited record has since been deleted or switched off elsewhere. */
export const isDeletedThere = ({ data, base }: WaitingEdit, backend: Row | null): boolean =>
  !backend ||
  (backend.is_active === false &&
    Boolean(base?.is_active) &&
    isSameField('is_active', { ...base, ...data }, base!))
