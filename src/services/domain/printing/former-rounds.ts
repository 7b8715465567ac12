import { lineMergeKey } from '@/services/domain/ticket-service/line-keys'
import { toTicketLine } from '@/services/domain/ticket-service/records'
import { checkIfTableExists, executeSelectQuery } from '@/services/platform/database/engine'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { TicketLineInput } from '@/types/ticket'

// An earlier version stored the lines that the kitchen had, and no rounds. On the first start after the update, what
// was ordered meanwhile must be printed, and nothing twice. Delete this file when no register is left to update.

const START = 'start'

interface NotedRound {
  id: number
  lines: readonly (TicketLineInput & { id: string })[]
}

/** The last round that the earlier version has printed. Null when it has printed nothing for this location. */
export async function findFormerPosition(
  locationId: string,
  fetchLatest: () => Promise<readonly NotedRound[]>,
): Promise<{ last_id: number; started_at: number } | null> {
  if (!(await checkIfTableExists('received_lines'))) return null
  const [began] = await executeSelectQuery<{ quantity: number }>(
    'SELECT quantity FROM received_lines WHERE id = ?',
    [`${START} ${locationId}`],
  )
  if (!began) return null
  const rows = await executeSelectQuery<Record<'id' | 'what', string> & { quantity: number }>(
    'SELECT id, what, quantity FROM received_lines',
  )
  const received = new Map(rows.map(({ id, what, quantity }) => [id, `${what} ${quantity}`]))
  const last = (await fetchLatest()).find(({ lines }) =>
    lines.some((line) => received.get(line.id) === `${lineMergeKey(toTicketLine(line))} ${line.quantity}`),
  )
  return { last_id: last?.id ?? 0, started_at: began.quantity }
}

/** What it has ordered and not sent yet is printed too: those changes count as this register's own. */
export async function forgetFormerPosition(tx: SqliteConnection, locationId: string): Promise<void> {
  if (!(await tx.first("SELECT 1 FROM sqlite_master WHERE name = 'received_lines'"))) return
  await tx.run('DELETE FROM received_lines WHERE id = ?', [`${START} ${locationId}`])
  await tx.run('INSERT OR IGNORE INTO own_rounds (change_id) SELECT id FROM pending_ticket_structure_ops')
}
