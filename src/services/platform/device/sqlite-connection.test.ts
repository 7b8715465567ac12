import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { connect } from './sqlite-connection'
import type { SqliteConnection } from './sqlite-driver'
import { openHandle } from './sqlite.node'

const folder = mkdtempSync(join(tmpdir(), 'connection-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const add = (db: SqliteConnection, id: string, parent?: string) =>
  db.run('INSERT INTO parts (id, parent) VALUES (?, ?)', [id, parent])
const ids = async (db: SqliteConnection) =>
  (await db.all<{ id: string }>('SELECT id FROM parts ORDER BY rowid')).map(({ id }) => id)

describe.each([
  { platform: 'one handle, as in a browser', open: (path: string) => connect(openHandle(path)) },
  {
    platform: 'a second handle for reading, as on a device',
    open: (path: string) => connect(openHandle(path), openHandle(path)),
  },
])('$platform', ({ platform, open }) => {
  let db: SqliteConnection

  beforeAll(async () => {
    db = open(join(folder, platform))
    await db.exec('PRAGMA journal_mode = WAL; CREATE TABLE parts (id TEXT PRIMARY KEY, parent TEXT)')
  })
  beforeEach(() => db.exec('DELETE FROM parts'))

  test('nobody else reads or writes inside a transaction', async () => {
    const seen: string[][] = []
    const whole = db.exclusive(async (tx) => {
      await add(tx, 'first')
      seen.push(await ids(tx))
      await add(tx, 'second')
    })
    const outside = [add(db, 'outside'), ids(db)] as const
    await Promise.all([whole, ...outside])
    expect(seen).toEqual([['first']])
    expect([0, 3]).toContain((await outside[1]).length)
    expect(await ids(db)).toEqual(['first', 'second', 'outside'])
  })

  test('a failed transaction leaves nothing behind, not even what it had still running', async () => {
    let ended: SqliteConnection | undefined
    const failing = db.exclusive(async (tx) => {
      ended = tx
      await add(tx, 'first')
      await Promise.all([add(tx, 'first'), add(tx, 'second')])
    })
    await expect(failing).rejects.toThrow('UNIQUE constraint failed')
    await expect(add(ended!, 'late')).rejects.toThrow('already ended')
    await add(db, 'next')
    expect(await ids(db)).toEqual(['next'])
  })

  test('a transaction inside another undoes only its own part', async () => {
    await db.exclusive(async (tx) => {
      await add(tx, 'outer')
      await tx.exclusive(async (inner) => {
        await add(inner, 'inner')
      })
      const failing = tx.exclusive(async (inner) => {
        await add(inner, 'undone')
        throw new Error('no')
      })
      await expect(failing).rejects.toThrow('no')
    })
    expect(await ids(db)).toEqual(['outer', 'inner'])
  })
})

test('after a full disk nothing more of the transaction is written, also when the failure is let pass', async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  const db = connect(openHandle(join(folder, 'full')))
  await db.exec('CREATE TABLE parts (id TEXT PRIMARY KEY, parent TEXT); PRAGMA max_page_count = 10')
  const writing = db.exclusive(async (tx) => {
    await add(tx, 'first')
    await add(tx, 'too big', 'x'.repeat(100_000)).catch(() => undefined)
    await add(tx, 'late').catch(() => undefined)
  })
  await expect(writing).rejects.toThrow('no transaction is active')
  expect(await ids(db)).toEqual([])
})

test('a second handle reads on while a long transaction runs', async () => {
  const path = join(folder, 'long')
  const db = connect(openHandle(path), openHandle(path))
  await db.exec('PRAGMA journal_mode = WAL; CREATE TABLE parts (id TEXT PRIMARY KEY, parent TEXT)')
  const seen = await db.exclusive(async (tx) => {
    await add(tx, 'first')
    return ids(db)
  })
  expect(seen).toEqual([])
  expect(await ids(db)).toEqual(['first'])
})

test.each([
  { why: 'quotes and question marks in a value', values: [`it's "odd"?`, 'b'], row: [`it's "odd"?`, 'b'] },
  { why: 'a missing value is NULL', values: ['a'], row: ['a', null] },
  { why: 'one too many is ignored', values: ['a', 'b', 'c'], row: ['a', 'b'] },
  { why: 'true and false are numbers', values: [true, false], row: [1, 0] },
  { why: 'lists and records are JSON', values: [[1, 2], { a: 'b' }], row: ['[1,2]', '{"a":"b"}'] },
])('values: $why', async ({ values, row }) => {
  const db = connect(openHandle(':memory:'))
  await db.exec('CREATE TABLE pairs (a, b, c)')
  await db.run(`INSERT INTO pairs (a, b, c) /* what? */ VALUES (?, ?, 'why?') -- isn't it?`, values)
  expect(await db.first('SELECT * FROM pairs')).toEqual({ a: row[0], b: row[1], c: 'why?' })
})
