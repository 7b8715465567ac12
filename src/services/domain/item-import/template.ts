import { shareFile } from '@/services/platform/device/files'
import { type Cell, MIME_TYPES, type SheetFormat, writeWorkbook } from '@/services/platform/workbook'
import { writeCsv } from '@/utils/csv'

export const TRACK_STOCK = 'track_stock (true/false)'

const ITEM_FIELDS = [
  'name',
  'description',
  'price',
  'barcode',
  'stock_quantity',
  TRACK_STOCK,
  'category',
  'department',
]
const VARIATION_FIELDS = ['name', 'price', 'barcode', 'stock_quantity', TRACK_STOCK]

export const TEMPLATE_COLUMNS = [
  ...ITEM_FIELDS.map((field) => `item_${field}`),
  ...[1, 2, 3, 4, 5].flatMap((number) => VARIATION_FIELDS.map((field) => `variation_${number}_${field}`)),
]

const SAMPLE_ITEM = ['Sample Item', 'Sample description', 1000, '1234567890123', 10, true, 'Beverages', 'Bar']
const SAMPLE_VARIATIONS = [
  ['Small', 800, '1234567890121', 10, true],
  ['Regular', 1000, '1234567890122', 15, true],
  ['Large', 1500, '1234567890123', 8, true],
]
const SAMPLE: Cell[] = [...SAMPLE_ITEM, ...SAMPLE_VARIATIONS.flat()]

export async function shareTemplate(format: SheetFormat): Promise<void> {
  const rows = [TEMPLATE_COLUMNS, TEMPLATE_COLUMNS.map((_, column) => SAMPLE[column] ?? '')]
  const content = format === 'csv' ? `${writeCsv(rows)}\r\n` : await writeWorkbook([{ name: 'Items', rows }])
  const isShared = await shareFile({
    name: `items_template.${format}`,
    mimeType: MIME_TYPES[format],
    content,
  })
  if (!isShared) throw new Error('This device cannot share files')
}
