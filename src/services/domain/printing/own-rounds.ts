import { executeSelectQuery } from '@/services/platform/database/engine'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

export type AlsoWrite = (tx: SqliteConnection) => Promise<void>

/**
 * Rounds that this register prints itself and has not stored yet. The feed may be quicker than the backend's answer.
 */
const underWay = new Set<string>()

export const noteOwnRound = (changeId: string) => void underWay.add(changeId)

/** Write it in the transaction of the slips. If the app ends before, they print like another register's round. */
export const writeOwnRound =
  (changeId: string): AlsoWrite =>
  async (tx) => {
    await tx.run('INSERT OR IGNORE INTO own_rounds (change_id) VALUES (?)', [changeId])
  }

/** Sales of this register count too: what was charged without an order before is printed at its payment. */
export async function findOwn(changeIds: readonly string[]): Promise<Set<string>> {
  const ids = JSON.stringify(changeIds)
  const rows = await executeSelectQuery<{ id: string }>(
    `SELECT change_id AS id FROM own_rounds WHERE change_id IN (SELECT value FROM json_each(?))
     UNION SELECT client_txn_id FROM payments WHERE client_txn_id IN (SELECT value FROM json_each(?))`,
    [ids, ids],
  )
  return new Set([...underWay, ...rows.map(({ id }) => id)])
}
