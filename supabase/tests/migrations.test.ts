import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'

import type { PGlite } from '@electric-sql/pglite'

import { migrate, readMigrations } from '../../local-backend/migrations'
import { listMigrations, listUnnoted, readLanded } from '../../scripts/landed-migrations'
import { createDatabase } from '@test/database'

const ROOT = path.join(__dirname, '../..')
const read = (file: string) => readFile(path.join(__dirname, 'upgrade', file), 'utf8')

/** The last migration of the oldest database that projects may have. "rows.sql" fills that one. */
const OLDEST = '20261228001900_files.sql'

const listLines = async (pg: PGlite, sql: string) =>
  (await pg.query<{ line: string }>(sql)).rows.map(({ line }) => line)

const EMPTY_TABLES = `
  select relname as line from pg_class
  where relnamespace = 'public'::regnamespace and relkind = 'r' and pg_relation_size(oid) = 0`

/** Lists which of the protections that every table needs are missing, and where. */
const UNGUARDED = `
  select t.relname || ' lacks ' || lack as line from pg_class t, lateral (
    select 'row rules' as lack where not relrowsecurity
    union all
    select 'touch_row' from pg_attribute
    where attrelid = t.oid and attname = 'updated_at'
      and not exists (select from pg_trigger where tgrelid = t.oid and tgname = 'touch_row')
    union all
    select 'fill_nulls of ' || attname from pg_attribute
    join pg_trigger on tgrelid = attrelid and tgname = 'fill_nulls'
    join pg_proc on pg_proc.oid = tgfoid
    where attrelid = t.oid and atthasdef and attnotnull and attgenerated = '' and attname <> 'user_id'
      and prosrc !~ ('new\\.' || attname || '\\M')
    union all
    select 'own_' || attname from pg_constraint
    join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    join pg_class parent on parent.oid = confrelid
    where conrelid = t.oid and contype = 'f' and parent.relnamespace = t.relnamespace
      and not exists (
        select from pg_trigger where tgrelid = conrelid and tgname in ('own_' || attname, 'drop_missing_refs')
      )
    union all
    select 'an index on ' || attname from pg_constraint
    join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where conrelid = t.oid and contype = 'f'
      and not exists (select from pg_index where indrelid = conrelid and indkey[0] = attnum and indpred is null)
  ) found
  where t.relnamespace = 'public'::regnamespace and t.relkind = 'r'
  order by 1`

const SAME_INDEXES = `
  select array_agg(indexname order by indexname)::text as line from pg_indexes
  where schemaname in ('public', 'private')
  group by tablename, substring(indexdef from ' USING .*')
  having count(*) > 1`

/** Counts the rows of each table by time. */
async function listTimes(pg: PGlite) {
  const tables = await listLines(
    pg,
    `select relname as line from pg_class join pg_attribute on attrelid = pg_class.oid
     where relnamespace = 'public'::regnamespace and relkind = 'r' and attname = 'updated_at'`,
  )
  const counts = tables.map(
    (name) => `select '${name} ' || updated_at || ' ' || count(*) as line from ${name} group by updated_at`,
  )
  return listLines(pg, counts.join(' union all '))
}

/** Lists the committed migrations that were edited, but for today's. Without a repository there are none. */
async function listEdited(): Promise<string[]> {
  const changes = ['diff', '--name-only', '--no-renames', '--diff-filter=a', 'HEAD']
  const folders = ['local-backend/sql', 'supabase/migrations']
  const git = promisify(execFile)('git', [...changes, '--', ...folders], { cwd: ROOT })
  const { stdout } = await git.catch(() => ({ stdout: '' }))
  const today = new Date().toISOString().slice(0, 10).replaceAll('-', '')
  return stdout.split('\n').filter((file) => file && !file.includes(`/${today}`))
}

let fresh: PGlite
beforeAll(async () => {
  fresh = await createDatabase()
})
afterAll(() => fresh.close())

test('a migration that has landed is never edited: a change is a new file that comes after it', async () => {
  const [landed, all] = await Promise.all([readLanded(), listMigrations()])
  expect(all.slice(0, landed.length)).toEqual(landed)
  expect(await listEdited()).toEqual([])
  // "npm run types" notes them.
  expect(await listUnnoted()).toEqual([])
})

test('no two migrations have one number: a hosted project knows them by it', async () => {
  const numbers = (await readMigrations()).map(({ name }) => name.split('_')[0])
  expect(numbers).toEqual([...new Set(numbers)])
})

describe('a database with rows in every table', () => {
  let old: PGlite
  let times: string[]
  beforeAll(async () => {
    const migrations = await readMigrations()
    old = await createDatabase(migrations.slice(0, migrations.findIndex(({ name }) => name === OLDEST) + 1))
    await old.exec(await read('rows.sql'))
    expect(await listLines(old, EMPTY_TABLES)).toEqual([])
    times = await listTimes(old)
    await migrate(old, migrations)
  })
  afterAll(() => old.close())

  test('ends as a new one begins', async () => {
    const schema = await read('schema.sql')
    expect(await listLines(old, schema)).toEqual(await listLines(fresh, schema))
  })

  test('keeps the times of its rows: one that looked newer would win over edits that wait on a device', async () => {
    expect(await listTimes(old)).toEqual(expect.arrayContaining(times))
  })
})

test('no index stands twice', async () => {
  expect(await listLines(fresh, SAME_INDEXES)).toEqual([])
})

test('every table is guarded: a new one by "open_to_owners", a later foreign key by "guard_parents", a column by "fill_nulls_of"', async () => {
  expect(await listLines(fresh, UNGUARDED)).toEqual([])

  const [ada, ben] = [randomUUID(), randomUUID()]
  /** The rows that the account can read, or the code of the refusal. */
  async function ask(account: string, sql: string) {
    await fresh.exec(
      `savepoint asked; set local request.jwt.claims = '{"sub": "${account}"}'; set local role authenticated`,
    )
    const answer = await fresh.query(sql).then(
      ({ rows }) => rows,
      ({ code }: { code: string }) => code,
    )
    await fresh.exec(typeof answer === 'string' ? 'rollback to asked' : 'reset role')
    return answer
  }

  await fresh.exec(`
    begin;
    create table pos_shelves (
      id integer primary key,
      user_id uuid not null default auth.uid(),
      item_id uuid references pos_items (id) on delete cascade,
      updated_at timestamptz not null default '2026-01-05T08:00:00Z'
    )`)
  expect(await listLines(fresh, UNGUARDED)).toEqual([
    'pos_shelves lacks an index on item_id',
    'pos_shelves lacks own_item_id',
    'pos_shelves lacks row rules',
    'pos_shelves lacks touch_row',
  ])
  await fresh.exec(`call private.open_to_owners('pos_shelves')`)
  expect(await listLines(fresh, UNGUARDED)).toEqual([])
  await fresh.exec('alter table pos_shelves add column recipe_id uuid references pos_recipes (id)')
  expect(await listLines(fresh, UNGUARDED)).toHaveLength(2)
  await fresh.exec(`call private.guard_parents('pos_shelves')`)
  expect(await listLines(fresh, UNGUARDED)).toEqual([])
  // Without it, the backend would refuse every sale.
  await fresh.exec('alter table payment_items add column shelf integer not null default 1')
  expect(await listLines(fresh, UNGUARDED)).toEqual(['payment_items lacks fill_nulls of shelf'])
  await fresh.exec(`call private.fill_nulls_of('payment_items')`)
  expect(await listLines(fresh, UNGUARDED)).toEqual([])

  const [item] = (await ask(ada, `insert into pos_items (name) values ('Tea') returning id`)) as {
    id: string
  }[]
  const shelve = `insert into pos_shelves (id, item_id) values (1, '${item!.id}') returning id`
  expect(await ask(ben, shelve)).toBe('23503')
  expect(await ask(ada, shelve)).toEqual([{ id: 1 }])
  expect(await ask(ben, `insert into pos_shelves (id, user_id) values (2, '${ada}')`)).toBe('42501')
  expect(await ask(ben, 'update pos_shelves set id = 3 returning id')).toEqual([])
  expect(
    await ask(ada, `update pos_shelves set id = 3 returning updated_at > '2026-01-06' as moved`),
  ).toEqual([{ moved: true }])
  await fresh.exec('rollback')
})
