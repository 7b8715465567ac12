/*
 * Builds small workbooks in memory, writes each as XLSX and as XLS, and checks what `readWorkbook`
 * returns for them.
 */
import { utils, write } from '@e965/xlsx'

import { readWorkbook } from './workbook'

test.each(['xlsx', 'xls'] as const)(
  '%s: the first sheet, where a failed formula is no number',
  async (bookType) => {
    // The error cell carries the number 42, which must come back as '#ERROR' and not as an amount.
    const book = utils.book_new(utils.aoa_to_sheet([['Tea', 5, true, { t: 'e', v: 42 }]]), 'Any')
    utils.book_append_sheet(book, utils.aoa_to_sheet([['other']]), 'Items')
    const bytes = new Uint8Array(write(book, { type: 'array', bookType }))
    expect(await readWorkbook(bytes)).toEqual([['Tea', 5, true, '#ERROR']])
  },
)

test.each(['xlsx', 'xls'] as const)(
  '%s: a day is no number, and zeros that are shown count',
  async (bookType) => {
    // The second number has eleven digits and a format of twelve zeros, so one zero is put in
    // front. A single '0' is no such format, and 2.5 stays as it is.
    const cells = [
      { t: 'n', v: 46143, z: 'd. mmm' },
      { t: 'n', v: 12345678905, z: '000000000000' },
      { t: 'n', v: 2.5, z: '0' },
    ]
    const book = utils.book_new(utils.aoa_to_sheet([cells]))
    const bytes = new Uint8Array(write(book, { type: 'array', bookType }))
    expect(await readWorkbook(bytes)).toEqual([[expect.any(Date), '012345678905', 2.5]])
  },
)
