/*
 * Runs the local database on real files in a temporary folder, overwrites parts of them with junk
 * bytes and checks which rows come back. A typical test sells, empties the log, damages the file,
 * moves the files as a restart would and opens them again. `folder` and `REGISTER_DATA_DIR` change
 * together, because the helpers use the one and the database code finds its files by the other.
 * `told` collects each `DATABASE_REPLACED` event, so a test can also check what the staff would
 * hear.
 */
import { mkdtempSync, openSync, closeSync, readdirSync, renameSync, rmSync, writeSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { aPayment, aPaymentItem } from '@test/sales'
import { sqliteFiles } from '../device/sqlite-files'
import type { SqliteConnection } from '../device/sqlite-driver'
import { appEvents } from '../events'
import { insertPayment } from './offline-payments'
import { enqueue, insertWithOutbox } from './outbox'
import { insertRows } from './rows'
import type { Salvage } from './salvage/take-over'
import { createLastingConnection } from './lasting-connection'
import { openLocalDatabase } from './open-file'

const name = 'register.db'
let folder: string
let told: Salvage[]
let stopListening: () => void

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'damaged-'))
  process.env.REGISTER_DATA_DIR = folder
  told = []
  stopListening = appEvents.on('DATABASE_REPLACED', (salvage) => told.push(salvage))
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(() => {
  // The listener pushes to whatever array `told` holds at that time. If it stayed, the next test
  // would count each event twice.
  stopListening()
  jest.restoreAllMocks()
  rmSync(folder, { recursive: true, force: true })
})

/** A sale of two lines, as the register stores it. */
const sell = (database: SqliteConnection, reference: string, amount = 2500) =>
  database.exclusive(async (tx) => {
    // `line_count` has to match the number of lines made below, or the sale would contradict
    // itself when it is salvaged.
    const payment = aPayment({ reference, amount, line_count: 2 })
    const id = await insertPayment(tx, payment)
    const data = { ...payment, id }
    // With the two lines queued below, each sale leaves three rows in the outbox.
    await enqueue(tx, [{ table_name: 'payments', record_id: id, operation: 'insert', data }])
    const lines = [1, 2].map(() => aPaymentItem({ payment_id: String(id) }))
    await insertWithOutbox(tx, 'payment_items', lines)
    return { id, lines }
  })

/**
 * `payment_items.payment_id` is text while `payments.id` is a number, hence the cast. Ids grow
 * with each sale, so the order is that of selling.
 */
const readSales = (database: SqliteConnection) =>
  database.all(
    `SELECT reference, (SELECT count(*) FROM payment_items WHERE payment_id = CAST(payments.id AS TEXT)) AS lines
     FROM payments ORDER BY id`,
  )
const sale = (reference: string) => ({ reference, lines: 2 })

/** Damages two blocks of the disk. At block 0 that includes the head of the file. */
function damage(path = join(folder, name), block = 0) {
  const file = openSync(path, 'r+')
  // 8192 bytes are two blocks of 4096. Block 200, for example, starts at byte 819200. The mode
  // `r+` above keeps the rest of the file as it was.
  writeSync(file, Buffer.alloc(8192, 0xa5), 0, 8192, block * 4096)
  closeSync(file)
}

/** Otherwise the log would replace the damaged pages. */
const emptyLog = (database: SqliteConnection) => database.all('PRAGMA wal_checkpoint(TRUNCATE)')

/** Acts as a restart after a power cut. This process still has the old files open, so they move to another folder. */
function moveFiles() {
  const next = mkdtempSync(join(folder, 'next-'))
  // The name as a prefix also takes the log and the copies set aside earlier, but not the new
  // `next-` folder. The `-shm` file is only an index of the log, which SQLite builds again.
  for (const file of readdirSync(folder).filter((one) => one.startsWith(name) && !one.endsWith('-shm')))
    renameSync(join(folder, file), join(next, file))
  folder = next
  process.env.REGISTER_DATA_DIR = next
}

test('damage that shows while the register runs costs no sale, and nobody who holds the connection', async () => {
  const database = await openLocalDatabase(name)
  await sell(database, 'before')
  await emptyLog(database)
  damage()
  // Drops the cached pages. Otherwise the next statements could be answered from memory and never
  // meet the damage.
  await database.exec('PRAGMA shrink_memory')
  // Both statements may fail on the same file. Only one of them may replace it, and the other has
  // to run again on the new one.
  await Promise.all([sell(database, 'meanwhile'), readSales(database)])
  expect(await readSales(database)).toEqual([sale('before'), sale('meanwhile')])
  // One event, although two statements ran. It counts 1 sale, since "meanwhile" was written after
  // the file had been replaced.
  expect(told).toEqual([{ saved: { sales: 1, tickets: 0, hours: 0, changes: 0 }, broken: [] }])
})

test('a sale of which a line is gone is told, and none of it is sent; what the outbox still has comes back', async () => {
  const database = await openLocalDatabase(name)
  const broken = await sell(database, 'broken', 2500)
  const { lines } = await sell(database, 'mended')
  // Both sales lose their first line here, but only "broken" loses the outbox row of that line
  // too. The line of "mended" can still be rebuilt from the outbox.
  for (const id of [broken.lines[0]!.id, lines[0]!.id])
    await database.run('DELETE FROM payment_items WHERE id = ?', [id])
  await database.run('DELETE FROM sync_queue WHERE record_id = ?', [broken.lines[0]!.id])
  await emptyLog(database)
  damage()
  moveFiles()

  const next = await openLocalDatabase(name)
  expect(await readSales(next)).toEqual([sale('mended')])
  // The three rows are those of "mended": the sale and its two lines. The two that were left of
  // "broken" are not taken over, or the backend would get part of a sale.
  expect(await next.all('SELECT record_id FROM sync_queue')).toHaveLength(3)
  expect(told[0]).toMatchObject({ saved: { sales: 1 }, broken: [{ name: 'broken', amount: 2500 }] })
})

test('what an earlier sign-out has set aside, tickets, hours and edits of the shop are saved too', async () => {
  const database = await openLocalDatabase(name)
  const now = '2026-01-05T10:00:00.000Z'
  const times = { created_at: now, updated_at: now }
  // 2 × 500 = 1000 is the whole total of "plain", but 180 less than that of "taxed". Both tickets
  // have to come back, so a total that differs from the lines is no sign of a lost line.
  const line = { item_id: 'i', quantity: 2, price_per_unit: 500, total_price: 1000 }
  const rows: Record<string, object[]> = {
    unsent_records: [aPayment({ id: 4, line_count: 0 })].map((row) => ({
      id: 'u',
      user_id: 'ali',
      table_name: 'payments',
      row: JSON.stringify(row),
      created_at: now,
    })),
    saved_orders: [
      { id: 'taxed', user_id: 'o', total_amount: 1180, ...times },
      { id: 'plain', user_id: 'o', total_amount: 1000, ...times },
    ],
    saved_order_items: ['taxed', 'plain', 'gone'].map((id) => ({
      id: `${id} line`,
      saved_order_id: id,
      ...line,
    })),
    offline_clock_events: [{ id: 'c', team_member_id: 't', action: 'clock_in', event_time: now }],
    sync_queue: [
      { id: 'q', table_name: 'customers', record_id: 'x', operation: 'update', data: '{}', created_at: now },
    ],
  }
  await database.exclusive(async (tx) => {
    for (const [table, some] of Object.entries(rows)) await insertRows(tx, table, some)
  })
  await emptyLog(database)
  damage()
  moveFiles()

  const next = await openLocalDatabase(name)
  const readIds = async (table: string) =>
    (await next.all<{ id: string }>(`SELECT id FROM ${table} ORDER BY rowid`)).map(({ id }) => id)
  expect(await readIds('saved_orders')).toEqual(['taxed', 'plain'])
  // The line of "gone" has no ticket to belong to, so it is left out.
  expect(await readIds('saved_order_items')).toEqual(['taxed line', 'plain line'])
  expect(await readIds('offline_clock_events')).toEqual(['c'])
  expect(await next.all('SELECT user_id, table_name FROM unsent_records')).toEqual([
    { user_id: 'ali', table_name: 'payments' },
  ])
  // The one change is the edited customer in the outbox. The sale in `unsent_records` is kept but
  // not counted under `sales`.
  expect(told).toMatchObject([{ saved: { sales: 0, tickets: 2, hours: 1, changes: 1 }, broken: [] }])
})

test('of a year of sales, those that the backend has had for long are not read and written again', async () => {
  const database = await openLocalDatabase(name)
  const lately = new Date().toISOString()
  for (const [reference, sync_status, created_at] of [
    ['long sent', 'synced', '2020-01-05T10:00:00.000Z'],
    ['never sent', 'pending', '2020-01-05T10:00:00.000Z'],
    ['sent lately', 'synced', lately],
  ] as const) {
    const { id } = await sell(database, reference)
    // `sell` stores every sale as new, so status and age are set afterwards, on the sale and its
    // lines alike.
    for (const [table, key] of Object.entries({ payments: 'id', payment_items: 'payment_id' }))
      await database.run(`UPDATE ${table} SET sync_status = ?, created_at = ? WHERE ${key} = ?`, [
        sync_status,
        created_at,
        String(id),
      ])
  }
  // With outbox rows left, the sales marked as synced would still look unsent.
  await database.run('DELETE FROM sync_queue')
  await emptyLog(database)
  damage()
  moveFiles()
  expect(await readSales(await openLocalDatabase(name))).toEqual([sale('never sent'), sale('sent lately')])
  // Two sales come back but 1 is counted: the one that the backend already has is taken over
  // without being told.
  expect(told).toEqual([{ saved: { sales: 1, tickets: 0, hours: 0, changes: 0 }, broken: [] }])
})

test.each([0, 200, 400])('SQLite drops a damaged log in silence: block %i costs no sale', async (block) => {
  const database = await openLocalDatabase(name)
  // Without automatic checkpoints the sales stay in the log, so damage there hits the only copy of
  // them.
  await database.exec('PRAGMA wal_autocheckpoint = 0')
  const references = Array.from({ length: 60 }, (_, index) => `sale ${index}`)
  for (const reference of references) await sell(database, reference)
  // SQLite reads a log up to the first frame whose checksum is wrong and ignores the rest without
  // an error. Block 0 holds the head of the log, so there it would ignore all of it. No statement
  // fails, so the log must be checked before the file is opened.
  damage(join(folder, `${name}-wal`), block)
  moveFiles()
  const next = await openLocalDatabase(name)
  expect(await readSales(next)).toEqual(references.map(sale))
  expect(told).toMatchObject([{ saved: { sales: 60 }, broken: [] }])
})

describe('cut off while the file is replaced', () => {
  async function sellAndDamage() {
    const database = await openLocalDatabase(name)
    await sell(database, 'early')
    // "early" is now in the file itself, while "late" will be in the log only. Both have to be
    // read to get both sales.
    await emptyLog(database)
    await sell(database, 'late')
    damage()
    // A log with the head of the file would mend it.
    return database
  }

  test('before its log was set aside: the next start takes both over', async () => {
    await sellAndDamage()
    moveFiles()
    // The state after a cut between two renames: the file has its new name, its log still the old
    // one.
    renameSync(join(folder, name), join(folder, `${name}.damaged-1`))
    expect(await readSales(await openLocalDatabase(name))).toEqual([sale('early'), sale('late')])
  })

  test('on a full disk, or killed before the end: the next start begins again, and doubles nothing', async () => {
    await emptyLog(await sellAndDamage())
    // Emptying the log wrote good pages over the first damage, so the file is damaged once more.
    damage()
    moveFiles()
    jest.spyOn(sqliteFiles, 'read').mockRejectedValueOnce(new Error('database or disk is full'))
    await expect(openLocalDatabase(name)).rejects.toThrow('disk is full')
    // The event is sent only after the transaction that makes and fills the tables, so a failed
    // start tells nothing.
    expect(told).toEqual([])
    expect(await readSales(await openLocalDatabase(name))).toEqual([sale('early'), sale('late')])
  })
})

test('damage that comes again and again loses nothing, and fills no tablet', async () => {
  await sell(await openLocalDatabase(name), 'first')
  // Each round opens the file that the round before has damaged, so every sale but the last has to
  // survive several replacements.
  for (const reference of ['second', 'third', 'fourth', 'fifth']) {
    const database = await openLocalDatabase(name)
    await sell(database, reference)
    await emptyLog(database)
    damage()
    moveFiles()
  }
  expect(await readSales(await openLocalDatabase(name))).toEqual(
    ['first', 'second', 'third', 'fourth', 'fifth'].map(sale),
  )
  // The file was damaged four times, but only two copies are kept. The pattern counts the files
  // themselves, not their logs.
  expect((await sqliteFiles.list(name)).filter((file) => /damaged-\d+$/.test(file))).toHaveLength(2)
})

test('a disk without room is told in words that help, and with room the register goes on', async () => {
  const database = await openLocalDatabase(name)
  await sell(database, 'before')
  // SQLite does not go below the present size, so this only stops the file from growing. The blob
  // of 1000000 bytes then finds no room.
  await database.exec('PRAGMA max_page_count = 1')
  const fill = database.run('CREATE TABLE more AS SELECT zeroblob(1000000) AS bytes')
  await expect(fill).rejects.toThrow('The storage of this device is full.')
  await database.exec('PRAGMA max_page_count = 100000')
  // A full disk is not damage, so the same file and connection go on.
  await sell(database, 'after')
  expect(await readSales(database)).toEqual([sale('before'), sale('after')])
})

test('a disk that does not answer is told in words that help', async () => {
  // The error is neither lost nor replaced here: `isLost` says false, so the connection passes it
  // on at once, only in other words.
  const database = createLastingConnection(
    { run: () => Promise.reject(new Error('Error code 10: disk I/O error')) } as never,
    jest.fn(),
    async () => false,
    jest.fn(),
  )
  await expect(database.run('DELETE FROM payments')).rejects.toThrow('restart the device')
})
