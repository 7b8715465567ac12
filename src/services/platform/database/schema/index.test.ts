import { connect } from '@/services/platform/device/sqlite-connection'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { openHandle } from '@/services/platform/device/sqlite.node'
import { allTables, createTables } from './index'

let database: SqliteConnection

beforeEach(() => {
  database = connect(openHandle(':memory:'))
})

const columnsOf = async (table: string) =>
  (await database.all<{ name: string }>(`PRAGMA table_info(${table})`)).map(({ name }) => name)

test('a second start changes nothing', async () => {
  await createTables(database)
  const readSchema = () => database.all('SELECT type, name, sql FROM sqlite_master ORDER BY name')
  const schema = await readSchema()
  // Without it, every start would read the whole catalog.
  await database.exec(
    `INSERT INTO catalog_generations VALUES ('l', 'u', 'g', 1, 'c', 'v', 0, 0, 0, 0, 0, 0, 'here')`,
  )
  await createTables(database)
  expect(await readSchema()).toEqual(schema)
  expect(await database.first('SELECT read_to FROM catalog_generations')).toEqual({ read_to: 'here' })
})

test('a file of an earlier version keeps its rows and gains what it lacks', async () => {
  await database.exec(`
    CREATE TABLE pos_items (id TEXT PRIMARY KEY, name TEXT, is_active INTEGER, track_stock INTEGER);
    CREATE TABLE payments (id INTEGER PRIMARY KEY, reference TEXT);
    INSERT INTO payments VALUES (7, 'R7');
    CREATE TABLE customers (id TEXT PRIMARY KEY, first_name TEXT);
  `)
  await createTables(database)
  const all = Object.keys(allTables.find(({ name }) => name === 'pos_items')!.columns)
  expect((await columnsOf('pos_items')).sort()).toEqual(all.sort())
  expect(await columnsOf('customers')).toContain('location_id')
  expect(await database.first('SELECT * FROM payments')).toMatchObject({
    id: 7,
    reference: 'R7',
    client_txn_id: null,
    sync_attempts: 0,
    sync_status: 'pending',
  })
  expect(
    await database.all(`SELECT 1 FROM sqlite_master WHERE name = 'idx_pos_items_location'`),
  ).toHaveLength(1)
})

test('tickets without a code get one, the others keep theirs', async () => {
  await database.exec(`
    CREATE TABLE saved_orders (id TEXT PRIMARY KEY, location_id TEXT);
    INSERT INTO saved_orders VALUES ('9b-2d44', '3f-a811'), ('0a9f', NULL), ('c1d2', '');
  `)
  await createTables(database)
  const codes = async () =>
    (await database.all<{ code: string }>('SELECT ticket_code AS code FROM saved_orders')).map(
      ({ code }) => code,
    )
  expect(await codes()).toEqual(['3FA9B2', 'LOC0A9', 'LOCC1D'])
  await database.exec(`UPDATE saved_orders SET ticket_code = 'MINE' WHERE id = '0a9f'`)
  await createTables(database)
  expect(await codes()).toEqual(['3FA9B2', 'MINE', 'LOCC1D'])
})

test('one table that cannot be made does not keep the others from the register', async () => {
  const errors = jest.spyOn(console, 'error').mockImplementation(() => undefined)
  await database.exec('CREATE TABLE old (id); CREATE INDEX pos_floors ON old (id)')
  await createTables(database)
  expect(errors).toHaveBeenCalledWith('Error creating pos_floors table:', expect.anything())
  expect(await columnsOf('pos_tables')).toContain('floor_id')
  errors.mockRestore()
})

test('stock on the device never falls below zero', async () => {
  await createTables(database)
  await database.run(
    `INSERT INTO pos_variations (id, item_id, name, price, stock_quantity) VALUES ('v', 'i', 'Regular', 1, 2)`,
  )
  const sell = database.run('UPDATE pos_variations SET stock_quantity = stock_quantity - 3')
  await expect(sell).rejects.toThrow('CHECK constraint failed')
  expect(await database.first('SELECT stock_quantity FROM pos_variations')).toEqual({ stock_quantity: 2 })
})
