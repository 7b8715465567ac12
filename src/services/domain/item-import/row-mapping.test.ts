import { type ImportRow, mapRow } from './row-mapping'

const tracks = 'item_track_stock (true/false)'

test.each<{ why: string; row: ImportRow; item: object }>([
  {
    why: 'a name and a price are enough',
    row: { item_name: ' Soda ', item_price: 500, item_description: ' ', variation_1_name: '' },
    item: {
      name: 'Soda',
      price: 500,
      description: undefined,
      stock_quantity: 0,
      track_stock: true,
      variations: [],
    },
  },
  {
    why: 'the first variation that counts gives the price and is the default',
    row: { item_price: '', variation_2_price: 300 },
    item: { price: 300, variations: [{ name: 'Variation 2', price: 300, is_default: true }] },
  },
  {
    why: 'a variation counts by its name alone, or by a price of 0',
    row: {
      variation_1_name: 'Small',
      variation_1_price: '',
      variation_2_price: 0,
      variation_2_stock_quantity: 0,
    },
    item: {
      variations: [
        { name: 'Small', price: 0, stock_quantity: undefined },
        { stock_quantity: 0, is_default: false },
      ],
    },
  },
  {
    why: 'any variation number is read, in rising order',
    row: { variation_999999999_name: 'Last', variation_11_name: 'Second', variation_2_name: 'First' },
    item: { variations: [{ name: 'First' }, { name: 'Second' }, { name: 'Last' }] },
  },
  { why: 'thousands', row: { item_price: '1,500' }, item: { price: 1500 } },
  { why: 'a decimal comma', row: { item_price: '7,5' }, item: { price: 7.5 } },
  { why: "a formula's price", row: { item_price: 1100 * 1.1 }, item: { price: 1210 } },
  { why: 'a numeric barcode', row: { item_barcode: 1234567890123 }, item: { barcode: '1234567890123' } },
  { why: 'no stock below 0', row: { item_stock_quantity: -5 }, item: { stock_quantity: 0 } },
  { why: 'TRUE tracks', row: { [tracks]: 'TRUE' }, item: { track_stock: true } },
  { why: 'yes does not', row: { [tracks]: 'yes' }, item: { track_stock: false } },
  { why: 'false does not', row: { [tracks]: false }, item: { track_stock: false } },
  {
    why: 'a variation has its own flag',
    row: { variation_1_name: 'Cup', 'variation_1_track_stock (true/false)': 'no' },
    item: { track_stock: true, variations: [{ track_stock: false }] },
  },
])('an item: $why', ({ row, item }) => {
  expect(mapRow({ item_name: 'Soda', ...row }, 0, 'owner').item).toMatchObject({ user_id: 'owner', ...item })
})

test.each<[ImportRow, string, string]>([
  [{ item_name: '' }, 'Row 5', 'Missing item name'],
  [{ item_name: '  ' }, 'Row 5', 'Missing item name'],
  [{ item_price: 'free' }, 'Soda', 'item_price is not a number: free'],
  [{ item_price: true }, 'Soda', 'item_price is not a number: true'],
  [{ item_price: -1 }, 'Soda', 'item_price is negative: -1'],
  [{ item_price: 5, variation_3_price: '-2' }, 'Soda', 'variation_3_price is negative: -2'],
])('a failure: %j', (row, name, reason) => {
  expect(mapRow({ item_name: 'Soda', ...row }, 3, 'owner')).toEqual({ failure: { name, reason } })
})
