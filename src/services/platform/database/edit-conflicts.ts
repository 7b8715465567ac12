import type { SyncQueueItem } from './engine'
import type { Row } from './rows'

/** A change that was made here and waits for the backend. */
export interface WaitingEdit {
  data: Row
  /** The row as this device held it before the edit, as far as that is known. */
  base?: Row | null
}

const timeOf = (value: unknown) => (typeof value === 'string' ? Date.parse(value) : NaN)

/** False without two times to compare. */
export const isLater = (time: unknown, other: unknown): boolean => timeOf(time) > timeOf(other)

/** This device keeps flags as 0 and 1, and a missing cost sometimes as 0. */
function comparable(field: string, value: unknown) {
  if (typeof value === 'boolean') return Number(value)
  return value === '' || value == null ? (field === 'cost_price' ? 0 : null) : value
}

export const isSameField = (field: string, one: Row, other: Row): boolean =>
  comparable(field, one[field]) === comparable(field, other[field])

export const bookkeepingFields = ['id', 'created_at', 'updated_at', 'sync_status']

/**
 * What an edit may still change of the backend's row. The newer edit wins, field by field. The row's time alone does
 * not tell: every sale moves it, and this device's clock may have been set back. So a field gives way only when the
 * backend's value is also no longer the one that the edit started from.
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
    // Editors hand over whole rows: what they left alone must not undo a change made elsewhere. A count is a count
    // also when it confirms the stock.
    if (start && !isCount && isSameField(field, data, start)) continue
    const isChangedThere = start ? !isSameField(field, backend, start) : isCount || !isVariation
    if (!isOlder || !isChangedThere) standing[field] = value
    // The same value may be this very edit, whose answer was lost.
    else if (!isSameField(field, data, backend)) overtaken[field] = value
  }
  return { standing, overtaken }
}

/** An edit of another table that does not know what it started from was queued by an older version: it is sent as it is. */
export const isJudgedByField = ({ table_name, base }: Pick<SyncQueueItem, 'table_name' | 'base'>): boolean =>
  Boolean(base) || table_name === 'pos_items' || table_name === 'pos_variations'

/** Whether the record that was edited here has been deleted since, be it by switching it off. */
export const isDeletedThere = ({ data, base }: WaitingEdit, backend: Row | null): boolean =>
  !backend ||
  (backend.is_active === false &&
    Boolean(base?.is_active) &&
    isSameField('is_active', { ...base, ...data }, base!))
