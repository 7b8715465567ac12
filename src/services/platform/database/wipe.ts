import { ensureDatabaseReady, executeSelectQuery, updateCurrentUserId } from './engine'
import { getCurrentUserId } from './records'
import { writeTransaction } from './transaction'
import { keepUnsentRecords } from './unsent-records'

/** Ordered food must still be cooked, so kitchen tickets also print while nobody is signed in. */
const LEFT_ALONE = JSON.stringify([
  'unsent_records',
  'print_jobs',
  'printed_lines',
  'read_rounds',
  'own_rounds',
])

/** At sign-out, saves what is not sent yet for the owner's next sign-in, and deletes the rest. Both or neither. */
export async function clearAllOfflineDatabaseData(): Promise<boolean> {
  if (!(await ensureDatabaseReady())) {
    console.log('[Database] Skipping offline data clear - database not available')
    return false
  }
  try {
    const owner = await findOwner()
    await writeTransaction(async (tx) => {
      await keepUnsentRecords(tx, owner)
      const tables = await tx.all<{ name: string }>(
        `SELECT name FROM sqlite_master
         WHERE type = 'table' AND name NOT GLOB 'sqlite_*' AND name NOT IN (SELECT value FROM json_each(?))`,
        [LEFT_ALONE],
      )
      for (const { name } of tables) {
        try {
          await tx.run(`DELETE FROM "${name}"`)
          console.log(`[Database] Cleared table: ${name}`)
        } catch (error) {
          console.error(`[Database] Failed to clear table ${name}:`, error)
        }
      }
    })
    updateCurrentUserId(null)
    console.log('[Database] All offline database data cleared')
    return true
  } catch (error) {
    console.error('[Database] clearAllOfflineDatabaseData error:', error)
    return false
  }
}

/** The owner of the catalog on this device. */
export async function findCatalogOwner(): Promise<string | null> {
  const [catalog] = await executeSelectQuery<{ user_id: string }>(
    'SELECT user_id FROM catalog_generations ORDER BY validated_at DESC LIMIT 1',
  )
  return catalog?.user_id ?? null
}

/** The session has usually ended by now, and the sign-in data may not have been stored. */
const findOwner = async (): Promise<string> => (await getCurrentUserId()) ?? (await findCatalogOwner()) ?? ''
