import { type ImportRow, learnStyle, mapRow } from './row-mapping'

const tracks = 'item_track_stock (true/false)'

const soda: ImportRow = { item_name: 'Soda', item_price: 5 }

test.each<{ why: string; row: ImportRow; item: object }>([
  {
    why: 'a name and a price are enough',
    row: { item_name: ' Soda ', item_price: 500, item_description: ' ', variation_1_name: '' },
    item: {
      name: 'Soda',
      price: 500,
      description: undefined,
      stock_quantity: undefined,
      track_stock: undefined,
      variations: [],
    },
  },
  {
    why: 'the first variation that counts gives the price and is the default',
    row: { item_price: '', variation_2_price: 300 },
    item: { price: 300, variations: [{ name: 'Variation 2', price: 300, is_default: true }] },
  },
  {
    why: 'a variation counts by its name, its barcode or a price of 0',
    row: {
      variation_1_name: 'Small',
      variation_1_price: '',
      variation_2_price: 0,
      variation_2_stock_quantity: 0,
      variation_3_barcode: 'L1',
    },
    item: {
      variations: [
        { name: 'Small', price: undefined, stock_quantity: undefined },
        { price: 0, stock_quantity: 0, is_default: false },
        { price: undefined, barcode: 'L1' },
      ],
    },
  },
  {
    why: 'any variation number is read, in rising order',
    row: { variation_999999999_name: 'Last', variation_11_name: 'Second', variation_2_name: 'First' },
    item: { variations: [{ name: 'First' }, { name: 'Second' }, { name: 'Last' }] },
  },
  { why: 'a written 0 is a price', row: { item_price: 0 }, item: { price: 0 } },
  { why: "a formula's price", row: { item_price: 1100 * 1.1 }, item: { price: 1210 } },
  { why: 'a numeric barcode', row: { item_barcode: 1234567890123 }, item: { barcode: '1234567890123' } },
  { why: 'no stock below 0', row: { item_stock_quantity: -5 }, item: { stock_quantity: 0 } },
  { why: 'TRUE tracks', row: { [tracks]: 'TRUE' }, item: { track_stock: true } },
  { why: 'yes does', row: { [tracks]: 'yes' }, item: { track_stock: true } },
  { why: 'so does 1', row: { [tracks]: 1 }, item: { track_stock: true } },
  { why: 'a German FALSE does not', row: { [tracks]: 'FALSCH' }, item: { track_stock: false } },
  { why: 'false does not', row: { [tracks]: false }, item: { track_stock: false } },
  {
    why: 'a variation has its own flag',
    row: { variation_1_name: 'Cup', 'variation_1_track_stock (true/false)': 'no' },
    item: { track_stock: undefined, variations: [{ track_stock: false }] },
  },
])('an item: $why', ({ row, item }) => {
  expect(mapRow({ ...soda, ...row }, 0, 'owner').item).toMatchObject({ user_id: 'owner', ...item })
})

test.each<[ImportRow, string, string]>([
  [{ item_name: '' }, 'Row 5', 'Missing item name'],
  [{ item_name: '  ' }, 'Row 5', 'Missing item name'],
  [{ item_name: new Date(0) }, 'Row 5', 'item_name is a date'],
  [{ item_name: '#REF!' }, 'Row 5', 'item_name is a failed formula: #REF!'],
  [{ item_price: '' }, 'Soda', 'Missing price'],
  [{ item_price: '', variation_1_name: 'Small', variation_2_price: 3 }, 'Soda', 'Missing variation_1_price'],
  [{ item_price: 'free' }, 'Soda', 'item_price is not a number: free'],
  [{ item_price: true }, 'Soda', 'item_price is not a number: true'],
  [{ item_price: -1 }, 'Soda', 'item_price is negative: -1'],
  [{ item_price: new Date(0) }, 'Soda', 'item_price is a date'],
  [{ item_category: '#REF!' }, 'Soda', 'item_category is a failed formula: #REF!'],
  [{ item_price: 5, variation_3_price: '-2' }, 'Soda', 'variation_3_price is negative: -2'],
  [{ item_stock_quantity: '3 pcs' }, 'Soda', 'item_stock_quantity is not a number: 3 pcs'],
  [{ item_stock_quantity: 2.5 }, 'Soda', 'item_stock_quantity is not a whole number: 2.5'],
  [{ [tracks]: 'maybe' }, 'Soda', `${tracks} is neither true nor false: maybe`],
  [{ item_barcode: '5.90123E+12' }, 'Soda', 'item_barcode has lost digits, format it as text: 5.90123E+12'],
  [
    { item_barcode: 12345678901234567 },
    'Soda',
    'item_barcode has lost digits, format it as text: 12345678901234568',
  ],
  [{ item_barcode: 5901230000000 }, 'Soda', 'item_barcode has lost digits, format it as text: 5901230000000'],
  [{ variation_1_barcode: 'A', variation_2_barcode: 'A' }, 'Soda', 'Two variations have the barcode A'],
])('a failure: %j', (row, name, reason) => {
  expect(mapRow({ ...soda, ...row }, 3, 'owner')).toMatchObject({ failure: { name, reason } })
})

// The other prices of the file tell how the first is meant.
test.each<{ prices: string; price: number | string; separator?: string }>([
  { prices: '1.500 | 2,50', price: 1500 },
  { prices: '1.500 | 0.750', price: 1.5 },
  { prices: '1,500 | 2.50', price: 1500 },
  { prices: '1,500 | 0,750', price: 1.5 },
  { prices: '1.500 | 1.250.000', price: 1500 },
  { prices: '1.500 | free | 12/05', price: 'item_price can be 1.5 or 1500: 1.500' },
  { prices: '1.500 | 2.50 | 2,50', price: 'item_price can be 1.5 or 1500: 1.500' },
  { prices: '1,500 | 800', price: 1500 },
  { prices: '1,500 | 800', separator: ';', price: 'item_price can be 1500 or 1.5: 1,500' },
  { prices: '1,500 | 2,000 | 15,00', price: 1500 },
  { prices: '15,00 | 1,500 | 2,000', price: 'item_price is written unlike the others: 15,00' },
  { prices: '7,5', price: 7.5 },
  { prices: '.50', price: 0.5 },
  { prices: '1.234,50 €', price: 1234.5 },
  { prices: 'TZS 1,500/=', price: 1500 },
  { prices: 'Sh.500', price: 500 },
  { prices: 'TSh 3,650', price: 3650 },
  { prices: 'KSh 200', price: 200 },
  { prices: 'Ksh.200/-', price: 200 },
  { prices: 'T.Shs. 1,500/=', price: 1500 },
  { prices: '2500 tshs', price: 2500 },
  { prices: 'sh. 40', price: 40 },
  { prices: '40 shillings', price: 40 },
  { prices: '40 each', price: 'item_price is not a number: 40 each' },
  { prices: 'S/.500', price: 500 },
  { prices: '$.50', price: 0.5 },
  { prices: '1,50,000.00', price: 150_000 },
  { prices: '1\u202f500,00', price: 1500 },
  { prices: "1'500.00", price: 1500 },
  { prices: '1500 500', price: 'item_price is not a number: 1500 500' },
])('$prices is read as $price', ({ prices, separator, price }) => {
  const rows = prices.split(' | ').map((item_price) => ({ ...soda, item_price }))
  const { item, failure } = mapRow(rows[0]!, 0, 'owner', learnStyle(rows, separator))
  expect(item?.price ?? failure?.reason).toBe(price)
})

test.each<{ why: string; codes: unknown[]; code?: string }>([
  { why: 'a code as it is printed', codes: ['5 901234 123457'], code: '5901234123457' },
  { why: 'a code with decimals', codes: ['5901234123457,00'], code: '5901234123457' },
  { why: 'zeros that a spreadsheet took away', codes: [12345678905, 36000291452], code: '012345678905' },
  { why: "a shop's own numbers of that length", codes: ['12345678905', '12345678906'], code: '12345678905' },
  { why: 'the same with decimals', codes: ['12345678905.00', '12345678906.00'], code: '12345678905' },
  { why: "a shop's own code", codes: ['A-10.50'], code: 'A-10.50' },
  { why: 'none', codes: ['-'], code: undefined },
])('barcodes: $why', ({ codes, code }) => {
  const rows = codes.map((item_barcode) => ({ ...soda, item_barcode }) as ImportRow)
  expect(mapRow(rows[0]!, 0, 'owner', learnStyle(rows)).item?.barcode).toBe(code)
})
