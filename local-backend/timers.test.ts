import { spawnSync } from 'node:child_process'

/** Runs in a program of its own, like the backend. */
const PROGRAM = `
  const timers = require('node:timers/promises')
  const { openDatabase } = require('./database')
  const { startTimers } = require('./timers')

  async function main() {
    const database = await openDatabase()
    const ask = async (sql) => (await database.asPlatform((tx) => tx.query(sql))).rows
    await ask(\`
      with owner as (insert into auth.users (email) values ('ada@example.com') returning id),
      vendor as (
        insert into pos_vendors (name, user_id, profile_id) select 'Dairy', id, id from owner returning id, user_id
      )
      insert into pos_expenses (vendor_id, user_id, profile_id, amount, due_date)
      select id, user_id, user_id, 9, '2026-01-05' from vendor\`)
    const stop = startTimers(database, 20)
    for (const run of ['at the start', 'later']) {
      while ((await ask('select status from pos_expenses'))[0].status !== 'overdue') await timers.setTimeout(10)
      console.log(run)
      await ask("update pos_expenses set status = 'outstanding'")
    }
    stop()
    await database.close()
  }
  void main()`

test('bills turn overdue at the start of the backend, and while it runs', () => {
  const args = ['--import', 'tsx', '--input-type=commonjs', '-e', PROGRAM]
  const { stdout } = spawnSync(process.execPath, args, { cwd: __dirname, encoding: 'utf8' })
  expect(stdout).toBe('at the start\nlater\n')
})
