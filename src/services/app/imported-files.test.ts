import { signInToShop } from '@test/shop'

import { utils, write } from '@e965/xlsx'

import { findItemByBarcode } from '@/services/domain/pos-service/items'
import { readAll } from '@/services/domain/shared/backend-reads'
import { offerFile, pickFile } from '@/services/platform/device/files.node'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'

import { importItems } from './item-import'

// Files as spreadsheets save them. Excel keeps a barcode as a number, and writes cells to a text file as they are shown.

const ROWS = 120

function barcodeOf(index: number): string {
  const digits = String(590_123_400_000 + index * 7)
  const sum = [...digits].reduce((total, digit, place) => total + Number(digit) * (place % 2 ? 3 : 1), 0)
  return digits + ((10 - (sum % 10)) % 10)
}

const wares = Array.from({ length: ROWS }, (_, index) => ({
  name: `Käse "Größe ${index}", jung`,
  price: 900.5 + index,
  barcode: barcodeOf(index),
  stock: index,
  shelf: `Theke ${index % 7}`,
}))

const HEADER = [
  'item_name',
  'item_price',
  'item_barcode',
  'item_stock_quantity',
  'item_track_stock (true/false)',
  'item_category',
]

function workbook(bookType: 'xlsx' | 'biff8', hasTextCodes: boolean): Uint8Array {
  const rows = wares.map(({ name, price, barcode, stock, shelf }) => [
    name,
    price,
    hasTextCodes ? barcode : Number(barcode),
    stock,
    true,
    shelf,
  ])
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet([HEADER, ...rows]), 'Items')
  return new Uint8Array(write(book, { type: 'array', bookType, bookSST: !hasTextCodes }))
}

interface TextStyle {
  separator: string
  /** "1.234,50", "WAHR" */
  isGerman?: boolean
  /** LibreOffice does so with every text. */
  quotesAll?: boolean
}

function text({ separator, isGerman, quotesAll }: TextStyle): string {
  const quoted = (cell: string) =>
    quotesAll || /["\n]/.test(cell) || cell.includes(separator) ? `"${cell.replaceAll('"', '""')}"` : cell
  const shown = (price: number) =>
    price.toLocaleString(isGerman ? 'de' : 'en', { minimumFractionDigits: 2, useGrouping: true })
  const rows = wares.map(({ name, price, barcode, stock, shelf }) => [
    quoted(name),
    shown(price).includes(separator) ? `"${shown(price)}"` : shown(price),
    barcode,
    String(stock),
    isGerman ? 'WAHR' : 'TRUE',
    quoted(shelf),
  ])
  return `${[HEADER.map(quoted), ...rows].map((cells) => cells.join(separator)).join('\r\n')}\r\n`
}

const files: Record<string, () => string | Uint8Array> = {
  'Excel, XLSX': () => workbook('xlsx', false),
  'Excel, XLS': () => workbook('biff8', false),
  'Excel, CSV UTF-8': () => `\ufeff${text({ separator: ',' })}`,
  'Excel, CSV of a German computer': () => Buffer.from(text({ separator: ';', isGerman: true }), 'latin1'),
  'Excel, Unicode text with tabs': () => Buffer.from(`\ufeff${text({ separator: '\t' })}`, 'utf16le'),
  'LibreOffice, XLSX': () => workbook('xlsx', true),
  'LibreOffice, XLS': () => workbook('biff8', true),
  'LibreOffice, CSV': () => text({ separator: ',', quotesAll: true }),
  'LibreOffice, CSV with semicolons': () => text({ separator: ';', isGerman: true, quotesAll: true }),
  'LibreOffice, CSV with tabs in Windows-1252': () => Buffer.from(text({ separator: '\t' }), 'latin1'),
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(() => {
  jest.restoreAllMocks()
  queryClient.clear()
})
afterAll(async () => {
  await supabase.realtime.disconnect()
  await supabase.auth.signOut({ scope: 'local' })
})

/** The connection goes after the first request that has stored something. */
function cutOff() {
  const send = globalThis.fetch
  let isCut = false
  return jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const answer = !isCut && (await send(...request))
    isCut ||= String(request[0]).includes('/add_items')
    if (!answer || isCut) throw new TypeError('Network request failed')
    return answer
  })
}

test.each(Object.keys(files))('%s: cut off, imported, and imported again, it is there once', async (kind) => {
  await signInToShop()
  offerFile('items', files[kind]!())
  const file = (await pickFile())!
  const run = () => importItems({ file, overwrite: false })

  const cut = cutOff()
  expect((await run()).failed).toBeGreaterThan(0)
  cut.mockRestore()
  expect(await run()).toMatchObject({ total: ROWS })
  expect(await run()).toMatchObject({ success: 0, failed: 0, existingItems: { length: ROWS } })

  const fields =
    'name, category:pos_categories(name), variations:pos_variations(price, barcode, stock_quantity)'
  const stored = await readAll(() => supabase.from('pos_items').select(fields).order('price'))
  expect(stored).toEqual(
    wares.map(({ name, price, barcode, stock, shelf }) => ({
      name,
      category: { name: shelf },
      variations: [{ price, barcode, stock_quantity: stock }],
    })),
  )
  for (const { barcode, name } of wares.filter((_, index) => index % Math.ceil(ROWS / 12) === 0))
    expect((await findItemByBarcode(barcode)).item?.name).toBe(name)
})
