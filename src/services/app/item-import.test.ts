import { loseAnswers } from '@test/lost-answers'
import { failNext, goOffline, goOnline } from '@test/owner-session'

import { type Shop, signInToShop } from '@test/shop'
import { findItemByBarcode } from '@/services/domain/pos-service/items'
import { shareTemplate } from '@/services/domain/item-import/template'
import { offerFile, pickFile, sharedFiles } from '@/services/platform/device/files.node'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { writeWorkbook } from '@/services/platform/workbook'
import type { CatalogItem } from '@/types/catalog'

import { catchUpCatalog, watchCatalog } from './catalog-catch-up'
import { refreshAndPublishCatalogSnapshot } from './catalog-snapshot-runtime'
import { clearCatalogFetchCounters, getCatalogFetchCounters } from './catalog-snapshot-service'
import { importItems } from './item-import'

let shop: Shop

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  shop = await signInToShop()
})
afterEach(async () => {
  await goOnline()
  queryClient.clear()
})
afterAll(async () => {
  await supabase.realtime.disconnect()
  await supabase.auth.signOut({ scope: 'local' })
})

const csv = (...lines: string[]) =>
  ['item_name,item_price,item_category,item_department', ...lines].join('\n')

async function run(content: string | Uint8Array, { name = 'items.csv', overwrite = false } = {}) {
  offerFile(name, content)
  return importItems({ file: (await pickFile())!, overwrite })
}

const add = (table: string, row: object) => shop.add(table, { location_id: shop.locationId, ...row })
const namesIn = async (table: string) =>
  (await shop.read(table, { is_active: true })).map(({ name }) => name).sort()
const shownItems = () =>
  queryClient.getQueryData<CatalogItem[]>(
    queryKeys.items.list({ includeInactive: false, locationId: shop.locationId }),
  )

test.each(['csv', 'xlsx'] as const)('the template imports as %s', async (format) => {
  await shareTemplate(format)
  const { name, content } = sharedFiles.pop()!
  expect(name).toBe(`items_template.${format}`)
  expect(await run(content, { name })).toEqual({
    success: 1,
    failed: 0,
    total: 1,
    failedItems: [],
    existingItems: [],
    withoutStock: 0,
    categoriesCreated: 1,
    departmentsCreated: 1,
    notes: [],
  })

  const [[category], [department]] = [
    await shop.read('pos_categories', { name: 'Beverages' }),
    await shop.read('pos_departments', { name: 'Bar' }),
  ]
  const [item] = shownItems()!
  expect(item).toMatchObject({
    name: 'Sample Item',
    price: 1000,
    category_id: category.id,
    department_id: department.id,
  })
  expect(item!.variations).toMatchObject([
    { name: 'Small', price: 800, barcode: '1234567890121', stock_quantity: 10, is_default: true },
    { name: 'Regular', price: 1000, barcode: '1234567890122', stock_quantity: 15, track_stock: true },
    { name: 'Large', price: 1500, barcode: '1234567890123', stock_quantity: 8, is_default: false },
  ])
})

test('sizes are offered in the order of their columns', async () => {
  const numbers = [1, 2, 3, 4, 5, 6]
  const columns = numbers.map((number) => `variation_${number}_name`)
  await run(
    `item_name,item_price,${columns.join()}\nShoe,9,${numbers.map((number) => `Size ${number}`).join()}`,
  )
  const [shoe] = shownItems()!
  expect(shoe!.variations!.map(({ name }) => name)).toEqual(numbers.map((number) => `Size ${number}`))
})

test('names are matched over the whole tree, the top level first, and a new one is created once', async () => {
  const food = await add('pos_categories', { name: 'Food', is_active: false })
  const soups = await add('pos_categories', { name: 'Soups', parent_id: food })
  await add('pos_categories', { name: 'food', parent_id: soups })
  const results = await run(csv('A,1,FOOD', 'B,1,soups', 'C,1,Drinks,Pool', 'D,1, drinks ,pool'))

  expect(results).toMatchObject({ success: 4, categoriesCreated: 1, departmentsCreated: 1 })
  const [drinks] = await shop.read('pos_categories', { name: 'Drinks' })
  const stored = Object.fromEntries(
    (await shop.read('pos_items')).map((item) => [item.name, item.category_id]),
  )
  expect(stored).toEqual({ A: food, B: soups, C: drinks.id, D: drinks.id })
})

test('failed rows are told in order, and a refused category costs no item', async () => {
  await failNext(shop.userId, 'POST', 'pos_categories', 400)
  const tooMany = 'Sand,1,,,99999999999'
  const file = csv(tooMany, '', 'Tea,free', 'Soda,2,Drinks', '').replace('\n', ',item_stock_quantity\n')
  expect(await run(file)).toMatchObject({
    success: 1,
    failed: 3,
    total: 4,
    categoriesCreated: 0,
    failedItems: [
      { name: 'Sand', reason: expect.stringContaining('out of range') },
      { name: 'Row 3', reason: 'Missing item name' },
      { name: 'Tea' },
    ],
  })
  expect(await shop.read('pos_items')).toMatchObject([{ name: 'Soda', category_id: null }])
})

test('lines whose cells have moved fail alone, in any encoding', async () => {
  const lines = [
    'item_name,item_price,item_category',
    'Glühwein,2.5,',
    '"Tea,1,',
    'Cola,1,500,Drinks',
    '"Öl,1,',
    'Pizza 12",8,',
    'Water,1,',
  ]
  const torn = 'A quote is not closed'
  expect(await run(Buffer.from(lines.join('\r\n'), 'latin1'))).toMatchObject({
    success: 2,
    failedItems: [
      { name: 'Row 3', reason: torn },
      { name: 'Row 4', reason: 'More cells than columns' },
      { name: 'Row 5', reason: torn },
    ],
  })
  expect(await namesIn('pos_items')).toEqual(['Glühwein', 'Water'])
})

/** The connection goes when so many requests have stored something. The last of them gets no answer any more. */
function cutAfter(writes: number) {
  const send = globalThis.fetch
  let left = writes
  return jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
    const answer = left > 0 && (await send(address, options))
    if (options?.method === 'POST' && /add_items|replace_items/.test(String(address))) left--
    if (!answer || left <= 0) throw new TypeError('Network request failed')
    return answer
  })
}

const drinks = [
  'item_name,item_price,item_barcode,variation_1_name,variation_1_price,variation_1_barcode',
  'Cola,2,4006381333931,,,',
  'Tea,3,5901234123457,Tasting,0,96385074',
  'Water,1,,,,',
].join('\n')

/** Three requests long. */
const stock = [drinks, ...Array.from({ length: 100 }, (_, index) => `Snack ${index},1,,,,`)].join('\n')
const drinksIn = async (table: string) => (await namesIn(table)).filter((name) => !/^Snack/.test(name))

const namesByCode = async () =>
  Promise.all(
    ['4006381333931', '5901234123457', '96385074'].map(async (code) => {
      const { item, matchedVariation } = await findItemByBarcode(code)
      return [item?.name, matchedVariation?.name, matchedVariation?.price]
    }),
  )
const allDrinks = [
  ['Cola', 'Regular', 2],
  ['Tea', undefined, undefined],
  ['Tea', 'Tasting', 0],
]

test('those that cannot be sold yet are counted', async () => {
  const lines = [
    'item_name,item_price,item_stock_quantity,item_track_stock (true/false),variation_1_name,variation_2_name,variation_2_stock_quantity',
    'Nails,5,,,,,',
    'Screws,5,0,,Short,Long,',
    'Hinges,5,7,,,,',
    'Bolts,5,,,Short,Long,3',
    'Advice,5,,no,,,',
  ]
  expect(await run(lines.join('\n'))).toMatchObject({ success: 5, withoutStock: 2 })
})

test('nothing is stored twice, and each barcode finds its item', async () => {
  await add('pos_items', { name: 'Juice' })
  expect(await run(drinks)).toMatchObject({ success: 3, failed: 0 })
  expect(await run(drinks)).toMatchObject({
    success: 0,
    failed: 0,
    total: 3,
    existingItems: ['Cola', 'Tea', 'Water'],
  })
  const others = csv('JUICE,1', 'Juice,1,Cartons', 'juice,1,cartons', 'Cola,1')
  expect(await run(others)).toMatchObject({ success: 1, existingItems: ['JUICE', 'juice', 'Cola'] })
  expect(await namesIn('pos_items')).toEqual(['Cola', 'Juice', 'Juice', 'Tea', 'Water'])
  expect(await namesByCode()).toEqual(allDrinks)
})

test.each([
  { why: 'without categories', first: ['Tea,1,Drinks', 'Bread,2,Food'], list: ['Tea,3', 'bread,4'] },
  { why: 'with the first categories', first: ['Tea,1', 'Bread,2'], list: ['Tea,3,Drinks', 'bread,4,Food'] },
  {
    why: 'with other categories',
    first: ['Tea,1,Drinks', 'Bread,2,Food'],
    list: ['Tea,3,Hot', 'bread,4,Bakery'],
  },
])('a list $why adds only what is new, and can replace the prices afterwards', async ({ first, list }) => {
  await run(csv(...first))
  const file = csv(...list, 'Water,5')
  expect(await run(file)).toMatchObject({ success: 1, existingItems: ['Tea', 'bread'] })
  expect(await run(file, { overwrite: true })).toMatchObject({ success: 3, failed: 0 })
  expect(await namesIn('pos_items')).toEqual(['Tea', 'Water', 'bread'])
})

test('an item with the barcode of another one is missing afterwards, and is not called an existing one', async () => {
  await run('item_name,item_price,item_barcode\nSoda,1,4006381333931')
  const file = ['Milk,2,4006381333931', 'Soda,1,4006381333931', 'Bread,3,96385074', 'Buns,3,96385074']
  expect(await run(['item_name,item_price,item_barcode', ...file].join('\n'))).toMatchObject({
    success: 1,
    failedItems: [
      { name: 'Milk', reason: 'Same barcode as Soda' },
      { name: 'Buns', reason: 'Same barcode as Bread' },
    ],
    existingItems: ['Soda'],
  })
})

test('another barcode makes another item, a deleted one comes back as new', async () => {
  const shirts = (...codes: string[]) =>
    ['item_name,item_price,item_barcode', ...codes.map((code) => `Shirt,9,${code}`)].join('\n')
  expect(await run(shirts('S1', 'M1'))).toMatchObject({ success: 2 })
  const [{ id }] = await shop.read('pos_items')
  await shop.client.from('pos_items').update({ is_active: false, price: 1 }).eq('id', id).throwOnError()
  expect(await run(shirts('S1', 'M1'))).toMatchObject({ success: 1 })
  expect(await shop.read('pos_items', { is_active: true })).toMatchObject([{ price: 9 }, { price: 9 }])
})

test.each([1, 2, 3])('cut off after write %i, the next run completes the catalog', async (writes) => {
  const cut = cutAfter(writes)
  expect(await run(stock)).toMatchObject({ success: (writes - 1) * 50 })
  cut.mockRestore()
  await run(stock)
  expect(await namesIn('pos_items')).toHaveLength(103)
  expect(await shop.read('pos_variations')).toHaveLength(103)
  expect(await namesByCode()).toEqual(allDrinks)
})

test.each([1, 2, 3])(
  'overwriting cut off after write %i leaves the old items, and goes on',
  async (writes) => {
    await run('item_name,item_price,item_barcode\nOld cola,5,4006381333931')
    const cut = cutAfter(writes)
    await expect(run(stock, { overwrite: true })).rejects.toMatchObject({ message: expect.any(String) })
    cut.mockRestore()
    expect(await namesIn('pos_items')).toEqual(['Old cola'])
    expect((await namesByCode())[0]).toEqual(['Old cola', 'Regular', 5])

    const requests = jest.spyOn(globalThis, 'fetch')
    expect(await run(stock, { overwrite: true })).toMatchObject({ success: 103, failed: 0 })
    const sent = requests.mock.calls.flatMap(([address, options]) =>
      String(address).includes('/add_items') ? JSON.parse(String(options!.body)).p_items : [],
    )
    expect(sent).toHaveLength(Math.max(0, 103 - writes * 50))
    expect(await drinksIn('pos_items')).toEqual(['Cola', 'Tea', 'Water'])
    expect(await namesByCode()).toEqual(allDrinks)
  },
)

test('overwrite replaces the items of this location only', async () => {
  await add('pos_items', { name: 'Old' })
  await add('pos_items', {
    name: 'Elsewhere',
    location_id: await shop.add('pos_locations', { name: 'Port' }),
  })
  for (const price of [1, 2, 1]) await run(csv(`New,${price}`), { overwrite: true })
  expect(await namesIn('pos_items')).toEqual(['Elsewhere', 'New'])
  expect(await shop.read('pos_items', { name: 'New', is_active: true })).toMatchObject([{ price: 1 }])
})

describe('goods that a price list replaces', () => {
  const prices = (...lines: string[]) =>
    ['item_name,item_price,variation_1_name,variation_2_name,item_barcode', ...lines].join('\n')

  test('keep all that people have chosen for them, however often', async () => {
    const category_id = await add('pos_categories', { name: 'Food' })
    const department_id = await add('pos_departments', { name: 'Kitchen' })
    const chosen = {
      category_id,
      department_id,
      description: 'Hot',
      is_taxable: false,
      tile_color: '#123456',
    }
    const item_id = await add('pos_items', { name: 'Pizza', ...chosen })
    const [small, large] = [
      await add('pos_variations', { item_id, name: 'Small', cost_price: 3 }),
      await add('pos_variations', { item_id, name: 'Large' }),
    ]
    const tax_id = await add('pos_taxes', { name: 'Levy', rate: 2, apply_to_all: false })
    const group_id = await add('pos_modifier_groups', { name: 'Toppings' })
    const recipe_id = await shop.add('pos_recipes', { name: 'Dough' })
    await add('pos_tax_items', { tax_id, item_id })
    await shop.add('pos_item_modifier_groups', { group_id, item_id })
    await add('pos_variation_recipes', { variation_id: small, recipe_id })
    const readLinks = () =>
      Promise.all(
        ['pos_tax_items', 'pos_item_modifier_groups', 'pos_variation_recipes'].map((table) =>
          shop.read(table),
        ),
      )
    const links = await readLinks()

    loseAnswers('POST', 'rpc/replace_items', 1)
    for (const price of [5, 6, 5]) {
      await run(prices(`pizza ,${price},small,Huge`, 'Tea,1'), { overwrite: true })
      expect(await shop.read('pos_items', { is_active: true, name: 'pizza' })).toMatchObject([
        { id: item_id, price, ...chosen },
      ])
      const sizes = await shop.read('pos_variations', { item_id, is_active: true })
      expect(sizes.sort((one, other) => one.created_at.localeCompare(other.created_at))).toMatchObject([
        { id: small, name: 'small', price, cost_price: 3 },
        { name: 'Huge', price },
      ])
      // Nothing stands among the deactivated goods either.
      expect((await shop.read('pos_items')).map(({ name }) => name).sort()).toEqual(['Tea', 'pizza'])
    }
    expect(await shop.read('pos_variations', { id: large })).toMatchObject([{ is_active: false }])
    expect(await readLinks()).toEqual(links)
  })

  const priced = (...lines: string[]) => ['item_name,item_price,item_stock_quantity', ...lines].join('\n')

  test('come back as an earlier list had them, and not as they were when a list left them out', async () => {
    await add('pos_variations', { item_id: await add('pos_items', { name: 'Tea' }) })
    const [without, withIce] = [priced('Tea,1,10'), priced('Tea,1,10', 'Ice,5,20')]
    await run(withIce, { overwrite: true })
    await shop.client
      .from('pos_variations')
      .update({ price: 9, stock_quantity: 3 })
      .gt('price', 4)
      .throwOnError()
    await run(without, { overwrite: true })
    await run(withIce, { overwrite: true })
    const [{ id: item_id }] = await shop.read('pos_items', { name: 'Ice', is_active: true })
    expect(await shop.read('pos_variations', { item_id })).toMatchObject([{ price: 5, stock_quantity: 20 }])
  })

  test('have sizes that come back at the price of the list, and not at that of then', async () => {
    const columns =
      'item_name,item_price,variation_1_name,variation_1_price,variation_2_name,variation_2_price'
    for (const sizes of ['9,Small,5,Large,6', '9,Small,5,Huge,8', '9,Small,,Large,'])
      await run(`${columns}\nPizza,${sizes}`, { overwrite: true })
    const sold = await shop.read('pos_variations', { is_active: true })
    expect(sold.map(({ name, price }) => `${name} ${price}`).sort()).toEqual(['Large 9', 'Small 5'])
  })

  test('have the stock of the list, also when a sale from before it is heard of later', async () => {
    const item_id = await add('pos_items', { name: 'Tea' })
    const id = await add('pos_variations', { item_id, stock_quantity: 30 })
    const soldAt = new Date().toISOString()
    await run(priced('Tea,1,50'), { overwrite: true })
    const sale = { p_variation_id: id, p_movement_type: 'sale_deduction', p_quantity_delta: -4 }
    await supabase
      .rpc('record_inventory_movement', { ...sale, p_client_movement_id: item_id, p_occurred_at: soldAt })
      .throwOnError()
    expect(await shop.read('pos_variations', { id })).toMatchObject([{ stock_quantity: 50 }])
  })

  test.each<{ why: string; before: string[]; list: string[]; after: string[]; told?: object }>([
    {
      why: 'says only names and prices: all else stays',
      before: ['Cola/Regular 1 C1 7', 'Tea/Cup 1 T1 4'],
      list: ['item_name,item_price', 'COLA,2', 'Tea,3', 'Water,1'],
      after: ['COLA/Regular 2 C1 7', 'Tea/Cup 3 T1 4', 'Water/Regular 1 - 0'],
      told: { success: 3, withoutStock: 1 },
    },
    {
      why: 'names no sizes: all that cost the same get the price, others stay as they are',
      before: ['Pizza/Large 8 - 4', 'Pizza/Small 5 - 3', 'Shirt/M 9 M1 2', 'Shirt/S 9 S1 1'],
      list: ['item_name,item_price', 'Pizza,6', 'Shirt,10', 'Tea,free'],
      after: ['Pizza/Large 8 - 4', 'Pizza/Small 5 - 3', 'Shirt/M 10 M1 2', 'Shirt/S 10 S1 1'],
      told: {
        failedItems: [{ name: 'Tea' }, { name: 'Pizza', reason: 'The file does not name its variations' }],
      },
    },
    {
      why: 'has a row that cannot be read, or be told from another: its items stay as they are',
      before: ['Juice/Regular 5 J1 3', 'Juice/Regular 7 J2 4', 'Tea/Regular 1 - 4', 'Wine/Regular 9 - 1'],
      list: ['item_name,item_price', 'Juice,6', 'Tea,free', 'Cola,1'],
      after: ['Cola/Regular 1 - 0', 'Juice/Regular 5 J1 3', 'Juice/Regular 7 J2 4', 'Tea/Regular 1 - 4'],
    },
    {
      why: 'gives a barcode to something else: only that has it',
      before: ['Cola/Regular 1 C1 7', 'Tea/Regular 1 T1 4'],
      list: ['item_name,item_price,item_barcode,item_stock_quantity', 'Cola,1,,', 'Tea,1,C1,9'],
      after: ['Cola/Regular 1 - 7', 'Tea/Regular 1 C1 9'],
    },
    {
      why: 'lacks some: they are counted, as are columns that mean nothing, also above a line of totals',
      before: ['Cola/Regular 1 - 7', 'Salt/Regular 1 - 2', 'Tea/Regular 1 - 4'],
      list: ['item_name,item_price,EAN,Qty', 'Tea,2,4006381333931,5', ',2,,5'],
      after: ['Tea/Regular 2 - 4'],
      told: {
        notes: ['Columns not read: EAN, Qty', '2 items are no longer for sale: the file does not have them.'],
      },
    },
    {
      why: 'has a row that may mean any item: all that it lacks stay',
      before: ['Cola/Regular 1 - 7', 'Tea/Regular 1 - 4'],
      list: ['item_name,item_price', 'Tea,2', 'Cola,1,500'],
      after: ['Cola/Regular 1 - 7', 'Tea/Regular 2 - 4'],
      told: { failed: 1, notes: [expect.stringContaining('still for sale')] },
    },
    {
      why: 'has an item that has lost its name: all that it lacks stay',
      before: ['Cola/Regular 1 C1 7', 'Tea/Regular 1 - 4'],
      list: ['item_name,item_price,item_barcode', 'Tea,2,', ',3,C1'],
      after: ['Cola/Regular 1 C1 7', 'Tea/Regular 2 - 4'],
      told: { failed: 1, notes: [expect.stringContaining('still for sale')] },
    },
    {
      why: 'has a row twice: the first counts, also where it is refused',
      before: ['Cola/Regular 1 C1 7', 'Pizza/Large 8 - 4', 'Pizza/Small 5 - 3', 'Tea/Regular 1 T1 4'],
      list: [
        'item_name,item_price,item_barcode',
        'Tea,2,T2',
        'Tea,3,T2',
        'Pizza,6,C1',
        'Pizza,6,C1',
        'Cola,2,',
      ],
      after: ['Cola/Regular 2 C1 7', 'Pizza/Large 8 - 4', 'Pizza/Small 5 - 3', 'Tea/Regular 2 T2 4'],
      told: { success: 2, failed: 2, existingItems: ['Tea'] },
    },
    {
      why: 'has loose and packed goods of one name, which a barcode tells apart',
      before: ['Eggs/Regular 90 E1 7'],
      list: ['item_name,item_price,item_barcode', 'Eggs,5,', 'Eggs,95,E1'],
      after: ['Eggs/Regular 5 - 0', 'Eggs/Regular 95 E1 7'],
    },
    {
      why: 'names sizes without their prices: they keep different ones',
      before: ['Pizza/Large 8 - 4', 'Pizza/Small 5 - 3', 'Shirt/M 9 - 2', 'Shirt/S 9 - 1'],
      list: [
        'item_name,item_price,variation_1_name,variation_1_stock_quantity,variation_2_name,variation_3_name',
        'Pizza,6,Small ,7,Large,Huge',
        'Shirt,10,S,,M,',
      ],
      after: [
        'Pizza/Huge 6 - 0',
        'Pizza/Large 8 - 4',
        'Pizza/Small 5 - 7',
        'Shirt/M 10 - 2',
        'Shirt/S 10 - 1',
      ],
    },
    {
      why: 'gives sizes by number only: those with names stay',
      before: ['Pizza/Large 8 - 4', 'Pizza/Small 5 - 3', 'Tea/Regular 1 - 4'],
      list: ['item_name,item_price,variation_1_price,variation_2_price', 'Pizza,6,6,9', 'Tea,2,,'],
      after: ['Pizza/Large 8 - 4', 'Pizza/Small 5 - 3', 'Tea/Regular 2 - 4'],
      told: { failedItems: [{ name: 'Pizza', reason: 'The file does not name its variations' }] },
    },
  ])('a list $why', async ({ before, list, after, told = {} }) => {
    const ids = new Map<string, string>()
    for (const line of before) {
      const [, name = '', size, price, code, stock_quantity] = /^(.*)\/(\S+) (\d+) (\S+) (\d+)$/.exec(line)!
      const key = size === 'Regular' ? line : name
      const item_id = ids.get(key) ?? (await add('pos_items', { name, price }))
      ids.set(key, item_id)
      const barcode = code === '-' ? null : code
      await add('pos_variations', { item_id, name: size, price, barcode, stock_quantity })
    }
    expect(await run(list.join('\n'), { overwrite: true })).toMatchObject(told)
    const items = await shop.read('pos_items', { is_active: true })
    const sizes = await shop.read('pos_variations', { is_active: true })
    const lines = sizes.flatMap(({ item_id, name, price, barcode, stock_quantity }) => {
      const item = items.find(({ id }) => id === item_id)
      return item ? `${item.name}/${name} ${price} ${barcode ?? '-'} ${stock_quantity}` : []
    })
    expect(lines.sort()).toEqual(after)
  })

  test('are told apart by their barcodes, or their categories, where several have one name', async () => {
    const idOf = async (barcode: string | null, category?: string) => {
      const category_id = category && (await add('pos_categories', { name: category }))
      const item_id = await add('pos_items', { name: 'Juice', category_id })
      await add('pos_variations', { item_id, barcode })
      return item_id
    }
    const ids = {
      A1: await idOf('A1'),
      B1: await idOf('B1'),
      Bar: await idOf(null, 'Bar'),
      Shop: await idOf(null, 'Shop'),
      none: await idOf(null),
    }
    const lines = [
      'Juice,4,,Shop',
      'Juice,3,,Bar',
      'Juice,2,B1,',
      'Juice,1,A1,',
      'Juice,5,C1,',
      'Juice,6,D1,',
    ]
    await run(['item_name,item_price,item_barcode,item_category', ...lines].join('\n'), { overwrite: true })
    const sold = await shop.read('pos_items', { is_active: true })
    const priceOf = (id: string) => sold.find((item) => item.id === id)?.price
    expect(Object.values(ids).map(priceOf)).toEqual([1, 2, 3, 4, 5])
    expect(sold).toHaveLength(6)
  })

  test('that come back leave others the barcodes that these have got meanwhile', async () => {
    const lists = [['Coca Cola,1,C1'], ['Coke,1,C1'], ['Coca Cola,1,', 'Coke,1,']]
    for (const list of lists) {
      await run(['item_name,item_price,item_barcode', ...list].join('\n'), { overwrite: true })
    }
    expect(await namesIn('pos_items')).toEqual(['Coca Cola', 'Coke'])
    expect(await shop.read('pos_variations', { barcode: 'C1' })).toHaveLength(1)
  })
})

describe('two registers import at once', () => {
  /** The other one starts and ends its import when this one has sent its first items. */
  async function both(here: [string, boolean], there: [string, boolean]) {
    jest.doMock('@/services/platform/supabase', () => ({ supabase }))
    let importElsewhere = importItems
    jest.isolateModules(() => {
      jest
        .requireActual('@/store/useLocationStore')
        .useLocationStore.setState({ currentLocation: shop.location })
      importElsewhere = jest.requireActual('./item-import').importItems
    })
    offerFile('there.csv', there[0])
    const file = (await pickFile())!
    const send = globalThis.fetch
    let elsewhere: ReturnType<typeof importItems> | undefined
    jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
      const answer = await send(address, options)
      if (!elsewhere && String(address).includes('/add_items')) {
        elsewhere = importElsewhere({ file, overwrite: there[1] })
        await elsewhere
      }
      return answer
    })
    return [
      await run(here[0], { overwrite: here[1] }).catch((error: Error) => error.message),
      await elsewhere,
    ]
  }
  const taken = 'An import has begun on another register'

  test('of two that overwrite, one does, and the other is told', async () => {
    await add('pos_items', { name: 'Old' })
    expect(await both([csv('Tea,1'), true], [csv('Tea,2'), true])).toEqual([
      expect.stringContaining(taken),
      expect.objectContaining({ success: 1 }),
    ])
    expect(await shop.read('pos_items', { is_active: true })).toMatchObject([{ name: 'Tea', price: 2 }])
  })

  test('of two that add, the later one goes on where the first was', async () => {
    const lines = Array.from({ length: 60 }, (_, index) => `Item ${index},1,Shelf`)
    const [here, there] = await both(
      [csv(...lines), false],
      [csv('Cola,1,Shelf', ...lines, 'Item 3,2,Shelf'), false],
    )
    expect(here).toMatchObject({
      success: 50,
      failed: 10,
      failedItems: [{ reason: expect.stringContaining(taken) }, ...Array(9).fill({})],
    })
    expect(there).toMatchObject({ success: 11, failed: 0, existingItems: { length: 51 } })
    expect(await namesIn('pos_items')).toHaveLength(61)
    expect(await namesIn('pos_categories')).toEqual(['Shelf'])
  })
})

describe('with overwrite on, nothing changes after', () => {
  const good = csv('New,1,Drinks')
  const failing = (method: string, table: string) => () => failNext(shop.userId, method, table, 400)
  const cutOff = async () =>
    (await writeWorkbook([{ name: 'Items', rows: [['item_name'], ['New']] }])).slice(0, 2000)

  test.each<{
    why: string
    content?: () => Promise<Uint8Array> | string
    name?: string
    arrange?: () => unknown
    message?: string
  }>([
    { why: 'an empty file', content: () => '', message: 'contains no item rows' },
    { why: 'an empty workbook file', content: () => '', name: 'a.xlsx', message: 'contains no item rows' },
    { why: 'a header alone', content: () => csv(''), message: 'contains no item rows' },
    { why: 'no usable row', content: () => csv(',1', 'Tea,-1'), message: 'Row 2: Missing item name' },
    { why: 'other columns', content: () => 'name,price\nTea,1', message: 'no "item_name" column' },
    {
      why: 'no column for prices',
      content: () => 'item_name,price\nTea,1',
      message: 'no "item_price" column. It has: item_name, price.',
    },
    {
      why: 'barcodes under another name',
      content: () => 'item_name,item_price,Barcode\nTea,1,4006381333931',
      message: 'no "item_barcode" column. It has: item_name, item_price, Barcode.',
    },
    {
      why: 'two columns for prices',
      content: () => 'item_name,item_price,item_price\nTea,1,2',
      message: 'two "item_price" columns',
    },
    { why: 'a broken workbook', content: cutOff, name: 'a.xlsx', message: 'could not be read' },
    { why: 'too many bytes', content: () => csv('x'.repeat(6e6)), message: 'larger than 5 MB' },
    { why: 'too many rows', content: () => csv('Tea,1\n'.repeat(10_001)), message: 'more than 10,000 rows' },
    { why: 'unreadable categories', arrange: failing('GET', 'pos_categories') },
    { why: 'unreadable departments', arrange: failing('GET', 'pos_departments') },
    { why: 'unreadable items', arrange: failing('GET', 'pos_items') },
    {
      why: 'a refused clearing',
      content: () => csv('New,1'),
      arrange: failing('POST', 'rpc/replace_items'),
      message: 'Could not clear existing items',
    },
    { why: 'no connection', arrange: goOffline, message: 'No connection' },
  ])('$why', async ({ content = () => good, name, arrange, message = '' }) => {
    await add('pos_items', { name: 'Old' })
    await arrange?.()
    await expect(run(await content(), { name, overwrite: true })).rejects.toMatchObject({
      message: expect.stringContaining(message),
    })
    await goOnline()
    expect(await namesIn('pos_items')).toEqual(['Old'])
    expect(await shop.read('pos_categories', { name: 'Drinks' })).toEqual([])
  })
})

test.each([
  { line: 'cut', failure: new TypeError('Network request failed') },
  { line: 'dead', failure: new DOMException('Aborted', 'AbortError') },
])('over a $line line a lost answer stores its item once, and the rest fail at once', async ({ failure }) => {
  const send = globalThis.fetch
  const tried: string[] = []
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
    if (!String(address).includes('/add_items')) return send(address, options)
    const { name } = JSON.parse(String(options!.body)).p_items[0]
    const isFirst = tried.push(name) === 1
    const answer = name === 'Lost 0' && (await send(address, options))
    if (!answer || isFirst) throw failure
    return answer
  })
  const fifty = (name: string) => Array.from({ length: 50 }, (_, index) => `${name} ${index},1`)
  const results = await run(csv(...fifty('Lost'), ...fifty('Cut'), ...fifty('Never')))
  expect(results).toMatchObject({ success: 50, failed: 100 })
  const reason = 'No connection. Check your network and try again.'
  expect(results.failedItems[99]).toEqual({ name: 'Never 49', reason })
  expect(tried).toEqual(['Lost 0', 'Lost 0', 'Cut 0', 'Cut 0'])
  expect(shownItems()).toHaveLength(50)
})

test('many rows tell their progress and cost one catalog read; no second run starts meanwhile', async () => {
  // The test is the change feed: it tells of every row as soon as that is stored.
  const feed = watchCatalog(shop.userId, shop.locationId, refreshAndPublishCatalogSnapshot)
  feed.setLive(true)
  const onProgress = jest.fn(() => {
    feed.requestRefresh()
    void feed.answer()
  })
  clearCatalogFetchCounters()
  offerFile(
    'items.csv',
    csv(...Array.from({ length: 100 }, (_, index) => `Item ${index},1,Shelf ${index % 5}`)),
  )
  const request = { file: (await pickFile())!, overwrite: false, onProgress }

  const running = importItems(request)
  await expect(importItems(request)).rejects.toThrow('Another import is still running.')
  await running
  expect(request.onProgress).toHaveBeenCalledWith({ done: 50, total: 100 })
  expect(shownItems()).toHaveLength(100)

  // Outlasts the hold, and makes any read that the feed still owes.
  await catchUpCatalog(shop.userId, shop.locationId)
  expect(getCatalogFetchCounters().started).toBe(1)
  feed.end()
})
