import { utils, write } from '@e965/xlsx'

import { writeCsv } from '@/utils/csv'

import { readCsv, readWorkbook } from './workbook'

test.each([
  {
    why: 'no value is converted',
    text: 'a,b,c\n007,1/2,=1+1',
    rows: [
      ['a', 'b', 'c'],
      ['007', '1/2', '=1+1'],
    ],
  },
  {
    why: 'a byte order mark is no part of a name',
    text: '\ufeffa,b\r\nCafé,茶',
    rows: [
      ['a', 'b'],
      ['Café', '茶'],
    ],
  },
  {
    why: 'the header says what separates',
    text: 'a;b\n1,5;x,y,z',
    rows: [
      ['a', 'b'],
      ['1,5', 'x,y,z'],
    ],
  },
  {
    why: 'an inch sign opens no quote',
    text: 'a,b\n12" pizza,1\nTea,2',
    rows: [
      ['a', 'b'],
      ['12" pizza', '1'],
      ['Tea', '2'],
    ],
  },
])('reading CSV: $why', async ({ text, rows }) => {
  expect(await readCsv(Buffer.from(text))).toEqual(rows)
})

test('a field is quoted only where it needs it, and reads back', async () => {
  const rows = [['plain', 'a,b', 'say "hi"', 'two\nlines']]
  expect(writeCsv([...rows, [1.5, true, null, NaN]])).toBe(
    'plain,"a,b","say ""hi""","two\nlines"\r\n1.5,true,,',
  )
  expect(await readCsv(Buffer.from(writeCsv(rows)))).toEqual(rows)
})

test.each(['xlsx', 'xls'] as const)(
  '%s: the first sheet, where a failed formula is no number',
  async (bookType) => {
    const book = utils.book_new(utils.aoa_to_sheet([['Tea', 5, true, { t: 'e', v: 42 }]]), 'Any')
    utils.book_append_sheet(book, utils.aoa_to_sheet([['other']]), 'Items')
    const bytes = new Uint8Array(write(book, { type: 'array', bookType }))
    expect(await readWorkbook(bytes)).toEqual([['Tea', 5, true, '#ERROR']])
  },
)
