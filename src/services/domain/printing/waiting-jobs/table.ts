/*
 * Stores print jobs as rows of print_jobs in the device's SQLite database and turns those rows
 * back into the store's PrintJob. Writes go through writeTransaction, reads through
 * executeSelectQuery. When a job ends, its row goes and its printed lines are noted in
 * printed_lines, where readPrinted finds them by id.
 */
import { executeSelectQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { keepForeignPrintJobs } from '@/services/platform/database/unsent-records'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { OrderedDish, PrintJob, SlipLine } from '@/store/usePrintJobsStore'
import { parseJsonList } from '@/utils/json'

interface JobRow {
  id: string
  profile_id: string
  ticket_id: string
  title: string
  signature: string
  text: string
  is_sent: number
  created_at: string
  ordered: string | null
  lines: string | null
}

const toJob = (row: JobRow): PrintJob => ({
  id: row.id,
  title: row.title,
  signature: row.signature,
  text: row.text,
  profileId: row.profile_id,
  ticketId: row.ticket_id,
  isSent: row.is_sent === 1,
  createdAt: row.created_at,
  ordered: parseJsonList(row.ordered) as OrderedDish[],
  lines: parseJsonList(row.lines) as SlipLine[],
})

/**
 * Reads the jobs of whichever accounts are in the table; takeJobsOf has to set the foreign ones
 * aside first.
 */
export const readJobs = async (): Promise<PrintJob[]> =>
  (await executeSelectQuery<JobRow>('SELECT * FROM print_jobs ORDER BY rowid')).map(toJob)

/** Sets aside the jobs of other accounts than the one that signs in, and returns those of that one. */
export async function takeJobsOf(userId: string): Promise<PrintJob[]> {
  await writeTransaction((tx) => keepForeignPrintJobs(tx, userId))
  return readJobs()
}

/**
 * The ids travel as one JSON array, so a single placeholder serves a list of whatever length. An
 * empty list becomes [] and deletes nothing.
 */
const dropRows = (tx: SqliteConnection, ids: readonly string[]) =>
  tx.run('DELETE FROM print_jobs WHERE id IN (SELECT value FROM json_each(?))', [JSON.stringify(ids)])

export const insertJobs = (
  jobs: PrintJob[],
  user_id: string | null,
  alsoWrite?: (tx: SqliteConnection) => Promise<void>,
) =>
  writeTransaction(async (tx) => {
    // Fields that are not named here, such as reason, are not stored. Missing lists become [].
    const rows = jobs.map(({ id, title, signature, text, ...job }) => ({
      id,
      title,
      signature,
      text,
      user_id,
      profile_id: job.profileId,
      ticket_id: job.ticketId,
      is_sent: job.isSent ? 1 : 0,
      created_at: job.createdAt,
      ordered: JSON.stringify(job.ordered ?? []),
      lines: JSON.stringify(job.lines ?? []),
    }))
    await insertRows(tx, 'print_jobs', rows)
    // Runs in the same transaction, after the rows are in, so both are kept or neither is.
    await alsoWrite?.(tx)
  })

export const markJobSent = (id: string) =>
  writeTransaction((tx) => tx.run('UPDATE print_jobs SET is_sent = 1 WHERE id = ?', [id]))

/** Deletes the jobs, and notes which lines are on paper. */
export const endJobs = (ids: readonly string[], printed: readonly SlipLine[]) =>
  writeTransaction(async (tx) => {
    // In one transaction, so that no job disappears without a note of what was printed.
    await dropRows(tx, ids)
    await insertRows(tx, 'printed_lines', [...printed])
  })

export const readPrinted = (ids: readonly string[]) =>
  executeSelectQuery<SlipLine>(
    'SELECT id, quantity, note FROM printed_lines WHERE id IN (SELECT value FROM json_each(?)) ORDER BY row_id',
    [JSON.stringify(ids)],
  )
