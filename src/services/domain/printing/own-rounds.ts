import { executeSelectQuery } from '@/services/platform/database/engine'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

export type AlsoWrite = (tx: SqliteConnection) => Promise<void>

/** What this register prints itself, until that is written down: the backend's feed may be quicker than its answer. */
const underWay = new Set<string>()

export const noteOwnRound = (changeId: string) => void underWay.add(changeId)

/** To be written with its slips: if the register is killed before, they are printed as those of an arrival. */
export const writeOwnRound =
  (changeId: string): AlsoWrite =>
  async (tx) => {
    await tx.run('INSERT OR IGNORE INTO own_rounds (change_id) VALUES (?)', [changeId])
  }

/** Whoever charges here what was never sent prints it by hand. */
export async function findOwn(changeIds: readonly string[]): Promise<Set<string>> {
  const ids = JSON.stringify(changeIds)
  const rows = await executeSelectQuery<{ id: string }>(
    `SELECT change_id AS id FROM own_rounds WHERE change_id IN (SELECT value FROM json_each(?))
     UNION SELECT client_txn_id FROM payments WHERE client_txn_id IN (SELECT value FROM json_each(?))`,
    [ids, ids],
  )
  return new Set([...underWay, ...rows.map(({ id }) => id)])
}
