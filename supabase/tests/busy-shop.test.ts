/*
 * Counts the rows read and the functions called by two statements in a shop with 5000 recent
 * sales. The database is filled once, and each case compares the counters before and after its
 * statement inside one transaction. The report must run first, because the second case deletes the
 * sales that it counts.
 */
import type { PGlite } from '@electric-sql/pglite'

import { createDatabase } from '@test/database'

const OWNER = '00000000-0000-4000-8000-000000000001'
const REGULAR = '00000000-0000-4000-8000-000000000002'
const SALES = 5000

let pg: PGlite

/** Sales of one soda to the same customer, one a minute. */
const sell = (count: number, until: string) => `
  with sale as (
    insert into payments (reference, api_source, payment_status, amount, customer_id, created_at)
    select gen_random_uuid(), 'TERMINAL', 'completed', 100, '${REGULAR}', ${until} - minute * interval '1 minute'
    from generate_series(1, ${count}) minute returning id
  )
  insert into payment_items (payment_id, variation_id, total_price)
  select sale.id, pos_variations.id, 100 from sale, pos_variations;`

// The order of these statements matters. The statistics are taken when only the 1000 old sales
// exist, which lie outside the month that the cases ask for. The replica role then keeps ordinary
// triggers from firing for the 5000 new ones. The authenticated role comes last, since the setup
// needs wider rights.
beforeAll(async () => {
  pg = await createDatabase()
  await pg.exec(`
    set request.jwt.claims = '{"sub": "${OWNER}"}';
    insert into pos_items (name) values ('Soda');
    insert into pos_variations (item_id, cost_price) select id, 40 from pos_items;
    insert into customers (id, first_name) values ('${REGULAR}', 'Cy');
    ${sell(1000, `now() - interval '2 months'`)}
    -- What the planner believes from here on.
    analyze;
    set session_replication_role = replica;
    ${sell(SALES, 'now()')}
    reset session_replication_role;
    set role authenticated`)
})
afterAll(() => pg.close())

/**
 * Counts the rows read and the helpers called in this transaction. Measuring time would show how busy the machine is.
 */
async function countWork() {
  const { rows } = await pg.query<{ reads: number; calls: number }>(`
    select
      (select sum(seq_tup_read + idx_tup_fetch) from pg_stat_xact_user_tables)::integer as reads,
      (select coalesce(sum(calls), 0) from pg_stat_xact_user_functions)::integer as calls`)
  return rows[0]!
}

test.each([
  {
    why: 'the report of a month that is newer than the statistics',
    sql: `select transaction_count from get_unified_sales_report('${OWNER}', now() - interval '1 month', now())`,
    answer: [{ transaction_count: SALES }],
  },
  {
    why: 'the removal of a regular customer’s sales',
    sql: `
      with gone as (delete from payments where created_at > now() - interval '1 month' returning id)
      select count(*)::integer from gone`,
    answer: [{ count: SALES }],
  },
])('$why reads each sale a few times, and calls nothing for each', async ({ sql, answer }) => {
  // Only a superuser may set track_functions, so the role is reset for it and taken again before
  // the measured statement.
  await pg.exec(`begin; reset role; set local track_functions = 'all'; set role authenticated`)
  const before = await countWork()
  expect((await pg.query(sql)).rows).toEqual(answer)
  const after = await countWork()
  await pg.exec('commit')
  // The limit is 50,000 reads for 5000 sales. A function called once for each sale would already
  // exceed the next limit 500 times.
  expect(after.reads - before.reads).toBeLessThan(10 * SALES)
  expect(after.calls - before.calls).toBeLessThan(10)
})
