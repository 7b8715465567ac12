/*
 * Keeps two SQLite tables for the kitchen: `print_jobs` has a row for each job not yet finished,
 * and `kitchen_dishes` notes per ticket which dishes were printed and which were left out. A job
 * enters through `insertJobs`, is marked once sent, and leaves through `finishJob`, which turns
 * its dishes into printed ones, or through a plain delete that notes nothing. Most writes open a
 * transaction of their own; `forgetLeftOut` joins the one its caller has open.
 */
import { executeSelectQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { keepLeftPrintJobs } from '@/services/platform/database/unsent-records'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { KitchenDish, OrderedDish, PrintJob } from '@/store/usePrintJobsStore'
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
  dishes: string | null
  user_id: string | null
}

/**
 * `user_id` is taken out by name so that it does not slip into the job with `...row`, which then
 * holds just id, title, signature and text.
 */
const toJob = ({
  profile_id,
  ticket_id,
  is_sent,
  created_at,
  ordered,
  dishes,
  user_id: _,
  ...row
}: JobRow): PrintJob => ({
  ...row,
  profileId: profile_id,
  ticketId: ticket_id,
  isSent: is_sent === 1,
  createdAt: created_at,
  ordered: parseJsonList(ordered) as OrderedDish[],
  dishes: parseJsonList(dishes) as KitchenDish[],
})

export const readJobs = async (): Promise<PrintJob[]> =>
  (await executeSelectQuery<JobRow>('SELECT * FROM print_jobs ORDER BY rowid')).map(toJob)

/** Of what was there at a sign-out, only the account that has signed in keeps its own. */
export const swapJobs = (userId: string): Promise<{ own: PrintJob[]; foreign: PrintJob[] }> =>
  writeTransaction(async (tx) => {
    // Read before `keepLeftPrintJobs` runs, so both lists show the rows as they stood until then.
    // Rows without a user are in neither list.
    const left = await tx.all<JobRow>('SELECT * FROM print_jobs WHERE user_id IS NOT NULL ORDER BY rowid')
    await keepLeftPrintJobs(tx, userId)
    const isOwn = (row: JobRow) => row.user_id === userId
    return {
      own: left.filter(isOwn).map(toJob),
      foreign: left.filter((row) => !isOwn(row)).map(toJob),
    }
  })

/**
 * The ids travel as one JSON array, so a single parameter serves however many there are. An empty
 * list deletes nothing.
 */
const dropRows = (tx: SqliteConnection, ids: readonly string[]) =>
  tx.run('DELETE FROM print_jobs WHERE id IN (SELECT value FROM json_each(?))', [JSON.stringify(ids)])

/**
 * The replaced jobs go, the new ones come and `alsoWrite` runs in one transaction: a failure in
 * any of them must not leave a ticket deleted without its successor.
 */
export const insertJobs = (
  jobs: PrintJob[],
  replaced: readonly string[],
  alsoWrite?: (tx: SqliteConnection) => Promise<void>,
) =>
  writeTransaction(async (tx) => {
    if (replaced.length > 0) await dropRows(tx, replaced)
    const rows = jobs.map(({ id, title, signature, text, ...job }) => ({
      id,
      title,
      signature,
      text,
      profile_id: job.profileId,
      ticket_id: job.ticketId,
      is_sent: job.isSent ? 1 : 0,
      created_at: job.createdAt,
      ordered: job.ordered ? JSON.stringify(job.ordered) : null,
      dishes: job.dishes ? JSON.stringify(job.dishes) : null,
    }))
    await insertRows(tx, 'print_jobs', rows)
    await alsoWrite?.(tx)
  })

export const markJobSent = (id: string) =>
  writeTransaction((tx) => tx.run('UPDATE print_jobs SET is_sent = 1 WHERE id = ?', [id]))

export const deleteJobs = (ids: string[]) => writeTransaction((tx) => dropRows(tx, ids))

/**
 * `ticket_id` and `is_printed` come after the spread, so they win over fields of the same name, as
 * in a dish that came from `readDishes`.
 */
const insertDishes = (
  tx: SqliteConnection,
  ticket_id: string,
  dishes: readonly KitchenDish[],
  is_printed: number,
) =>
  insertRows(
    tx,
    'kitchen_dishes',
    dishes.map((dish) => ({ ...dish, ticket_id, is_printed })),
  )

/** It is on paper. */
export const finishJob = ({ id, ticketId, dishes = [] }: PrintJob) =>
  writeTransaction(async (tx) => {
    // Together with the insert: otherwise a crash in between could lose the note of what was
    // printed.
    await dropRows(tx, [id])
    await insertDishes(tx, ticketId, dishes, 1)
  })

export const writeLeftOut = (ticketId: string, dishes: readonly KitchenDish[]) =>
  writeTransaction((tx) => insertDishes(tx, ticketId, dishes, 0))

/**
 * Printed dishes of the ticket stay.
 */
export const forgetLeftOut = async (tx: SqliteConnection, ticketId: string) =>
  void (await tx.run('DELETE FROM kitchen_dishes WHERE ticket_id = ? AND is_printed = 0', [ticketId]))

/**
 * Rows are not summed: a dish printed twice comes back as two rows, and `is_printed` tells 1 for
 * printed from 0 for left out.
 */
export const readDishes = (ticketId: string) =>
  executeSelectQuery<KitchenDish & { is_printed: number }>(
    'SELECT kind, note, quantity, is_printed FROM kitchen_dishes WHERE ticket_id = ?',
    [ticketId],
  )
