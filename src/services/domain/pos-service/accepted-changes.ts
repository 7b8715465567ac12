import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { deleteRecord, updateRecord } from '@/services/platform/database/records'

import { sendEdit } from '@/services/domain/shared/change-record'
import { cacheRows } from '@/services/domain/shared/catalog-copies'
import { isRefusal } from '@/services/platform/push-pending'
import type { Database } from '@/types/database'
import type { Edit } from '@/utils/changes'

// An older edit that still waits in the outbox could undo a change which the backend has accepted meanwhile, as when
// this device's clock is ahead. So that change is then sent once more, behind the edit. Otherwise it must not wait
// there: sent again much later, it could undo what other devices have changed.

type Table = 'pos_categories' | 'pos_units'

type Fields<Name extends Table> = Database['public']['Tables'][Name]['Update']

/** Null when the edit has to wait. One that the backend refuses would be refused again: whoever made it is told why. */
export async function trySendEdit<Name extends Table>(table: Name, id: string, edit: Edit<Fields<Name>>) {
  try {
    return (await sendEdit(table, id, edit)).record
  } catch (error) {
    if (isRefusal(error)) throw error
    console.error(`An edit of ${table} has to wait:`, error)
    return null
  }
}

const waitingEdits = `FROM sync_queue WHERE table_name = ? AND record_id = ? AND status = 'pending'`

const hasWaitingEdit = async (table: Table, id: string): Promise<boolean> =>
  (await executeSelectQuery(`SELECT 1 ${waitingEdits} LIMIT 1`, [table, id])).length > 0

/** Repeats on this device what the backend has accepted; `row` is its answer. */
export async function keepAcceptedUpdate(table: Table, row: { id: string }, changes: object): Promise<void> {
  if (await hasWaitingEdit(table, row.id)) await updateRecord(table, row.id, changes)
  else await cacheRows(table, [row])
}

/** Without this, an empty answer of the backend would bring the row back from the copy on this device. */
export async function keepAcceptedDelete(table: Table, id: string): Promise<void> {
  if (await hasWaitingEdit(table, id)) await deleteRecord(table, id)
  else await safeExecuteQuery(`DELETE FROM ${table} WHERE id = ?`, [id])
}
