import { readCsv, writeCsv } from './csv'

const torn = 'torn'

test.each([
  { why: 'no value is converted', text: 'a,b,c\n007,1/2,=1+1', rows: ['a|b|c', '007|1/2|=1+1'] },
  { why: 'the header says what separates', text: 'a;b\r\n1,5;x,y,z', rows: ['a|b', '1,5|x,y,z'] },
  { why: 'a line of its own says it, too', text: 'sep=;\r\na;b', rows: ['a|b'] },
  { why: 'tabs, and the line ends of old files', text: 'a\tb\r1,5\t', rows: ['a|b', '1,5|'] },
  {
    why: 'an inch sign opens no quote',
    text: 'a,b\n12" pizza,1\nTea,2',
    rows: ['a|b', '12" pizza|1', 'Tea|2'],
  },
  {
    why: 'a quote that stays open ends with its line',
    text: 'a,b\n"Tea,1\nCola,2',
    rows: ['a|b', torn, 'Cola|2'],
  },
  {
    why: 'the next opening quote does not close it',
    text: 'a,b\n1,"Tea\n"Cola, cold",2\n"say ""hi""",3',
    rows: ['a|b', torn, 'Cola, cold|2', 'say "hi"|3'],
  },
  { why: 'nor does one within a word', text: 'a,b\n"12" pizza",1\nTea,2', rows: ['a|b', torn, 'Tea|2'] },
])('reading CSV: $why', ({ text, rows }) => {
  expect(readCsv(text).lines.map(({ cells, isTorn }) => (isTorn ? torn : cells.join('|')))).toEqual(rows)
})

test('a field is quoted only where it needs it, and reads back', () => {
  const rows = [['plain', 'a,b', 'say "hi"', 'two\nlines']]
  expect(writeCsv([...rows, [1.5, true, null, NaN]])).toBe(
    'plain,"a,b","say ""hi""","two\nlines"\r\n1.5,true,,',
  )
  expect(readCsv(writeCsv(rows)).lines.map(({ cells }) => cells)).toEqual(rows)
})
