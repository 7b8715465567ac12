/*
 * Checks what happens to a data folder when builds with different migrations open it in turn. Each
 * `ask` opens the database in a new process, so whatever a later call sees must have come from
 * disk. The steps build on each other and must keep their order.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'

/**
 * The backend folder sits one level down, because a folder that is set aside is renamed next to
 * it. Removing `home` then clears both.
 */
const home = mkdtempSync(path.join(tmpdir(), 'backend-'))
const folder = path.join(home, 'backend')
afterAll(() => rmSync(home, { recursive: true }))

/** Runs a program of its own, as "npm start" does. Returns the answer and what it printed. */
function ask(sql: string) {
  // The database is closed before the rows are printed, so the next process finds the folder
  // released.
  const open = `
    require('./database').openDatabase(${JSON.stringify(path.join(folder, 'database'))}).then(async (database) => {
      const { rows } = await database.asPlatform((tx) => tx.query(${JSON.stringify(sql)}))
      await database.close()
      console.log(JSON.stringify(rows))
    })`
  const args = ['--import', 'tsx', '--input-type=commonjs', '-e', open]
  const { stdout, stderr } = spawnSync(process.execPath, args, { cwd: __dirname, encoding: 'utf8' })
  return { rows: JSON.parse(stdout) as unknown, told: stderr }
}

test('data stay from run to run, also those of a later build; those of deleted migrations are set aside whole', () => {
  ask(`insert into auth.users (email) values ('ada@example.com')`)
  writeFileSync(path.join(folder, 'logo.png'), '')
  const data = { rows: [{ email: 'ada@example.com' }], told: '' }
  // No file has this name, so the data seem to come from a later build. They still have every
  // migration of this one, and are kept.
  const addMigration = `insert into supabase_migrations.schema_migrations values ('20991231000000_business.sql')`
  expect(ask(`with later as (${addMigration}) select email from auth.users`)).toEqual(data)
  // Now one known migration is missing while an unknown one is present. Only the next opening
  // notices, so this call still reads the old row.
  const removeMigration = `delete from supabase_migrations.schema_migrations where version like '%_ground.sql'`
  expect(ask(`with older as (${removeMigration}) select email from auth.users`)).toEqual(data)

  const { rows, told } = ask('select email from auth.users')
  expect(rows).toEqual([])
  const [aside, ...others] = readdirSync(home).filter((name) => name !== 'backend')
  expect(others).toEqual([])
  expect(told).toContain(path.join(home, aside!))
  expect(existsSync(path.join(home, aside!, 'logo.png'))).toBe(true)
  expect(existsSync(path.join(folder, 'logo.png'))).toBe(false)
})
