import { safeExecuteQuery } from '@/services/platform/database/engine'
import { listWaitingChanges } from '@/services/platform/database/outbox'
import { deleteRecord } from '@/services/platform/database/records'

import { sendEdit } from '@/services/domain/shared/change-record'
import { cacheRows } from '@/services/domain/shared/catalog-copies'
import { isRefusal } from '@/services/platform/sending'
import type { Database } from '@/types/database'
import type { Edit } from '@/utils/changes'

// An edit goes straight to the backend: in the outbox it would be sent later, perhaps over newer changes of other
// devices. It waits there only behind an older change of the same record. Sent before that one, it would find no record
// or be undone.

type Table = 'pos_categories' | 'pos_units'

type Fields<Name extends Table> = Database['public']['Tables'][Name]['Update']

const hasWaitingChange = async (table: Table, id: string): Promise<boolean> => {
  const waiting = await listWaitingChanges([table])
  return waiting.some(({ record_id }) => record_id === id)
}

/** Null when the edit has to wait. Throws what the backend refuses, as it would refuse that again. */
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

/**
 * Call it when the backend has deleted the row. An empty list on the backend is read from the copies on this device,
 * which would bring the row back.
 */
export async function repeatDeletion(table: Table, id: string): Promise<void> {
  if (await hasWaitingChange(table, id)) await deleteRecord(table, id)
  else await safeExecuteQuery(`DELETE FROM ${table} WHERE id = ?`, [id])
}
