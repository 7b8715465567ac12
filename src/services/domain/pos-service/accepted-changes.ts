import { safeExecuteQuery } from '@/services/platform/database/engine'
import { listWaitingChanges } from '@/services/platform/database/outbox'
import { deleteRecord } from '@/services/platform/database/records'

import { sendEdit } from '@/services/domain/shared/change-record'
import { cacheRows } from '@/services/domain/shared/catalog-copies'
import { isRefusal } from '@/services/platform/push-pending'
import type { Database } from '@/types/database'
import type { Edit } from '@/utils/changes'

// What still waits in the outbox for a record goes to the backend before any later change of it. Sent ahead, an edit would
// find no record where its making waits, and be undone by an older edit. With nothing before it, it must not wait there:
// sent again much later, it could undo what other devices have changed.

type Table = 'pos_categories' | 'pos_units'

type Fields<Name extends Table> = Database['public']['Tables'][Name]['Update']

const hasWaitingChange = async (table: Table, id: string): Promise<boolean> => {
  const waiting = await listWaitingChanges([table])
  return waiting.some(({ record_id }) => record_id === id)
}

/** Null when the edit has to wait. One that the backend refuses would be refused again: whoever made it is told why. */
export async function trySendEdit<Name extends Table>(table: Name, id: string, edit: Edit<Fields<Name>>) {
  if (await hasWaitingChange(table, id)) return null
  try {
    const { record } = await sendEdit(table, id, edit)
    await cacheRows(table, [record])
    return record
  } catch (error) {
    if (isRefusal(error)) throw error
    console.error(`An edit of ${table} has to wait:`, error)
    return null
  }
}

/** Without this, an empty answer of the backend would bring the row back from the copy on this device. */
export async function keepAcceptedDelete(table: Table, id: string): Promise<void> {
  if (await hasWaitingChange(table, id)) await deleteRecord(table, id)
  else await safeExecuteQuery(`DELETE FROM ${table} WHERE id = ?`, [id])
}
