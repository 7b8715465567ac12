import { exportTimestamp, rowsToCsv, sheetsToCsv, toWorksheets } from './export-report'

test.each([
  { why: 'an equals sign', cell: '=HYPERLINK("x",A1)', text: `"'=HYPERLINK(""x"",A1)"` },
  { why: 'a plus sign', cell: '+255 754', text: "'+255 754" },
  { why: 'a minus sign', cell: '-2+3', text: "'-2+3" },
  { why: 'an at sign', cell: '@SUM(A1)', text: "'@SUM(A1)" },
  { why: 'a formula behind white space', cell: ' \t=1', text: "' \t=1" },
  { why: 'a sign inside a name', cell: ' Fish + Chips', text: ' Fish + Chips' },
  { why: 'a negative number, not rounded', cell: -1234.5678, text: '-1234.5678' },
  { why: 'not a number', cell: NaN, text: '' },
])('a CSV cell with $why', ({ cell, text }) => {
  expect(rowsToCsv([[cell]])).toBe(text)
})

test('a CSV file has its mark, and an empty line between sections', () => {
  const sheets = [
    { name: 'One', rows: [['a', null, 1], ['b']] },
    { name: 'Two', rows: [] },
  ]
  expect(sheetsToCsv(sheets)).toBe('\ufeffOne\r\na,,1\r\nb\r\n\r\nTwo')
  expect(sheetsToCsv([])).toBe('\ufeff')
})

const long = 'x'.repeat(40)

test.each([
  { sections: ['Totals', 'totals', 'TOTALS'], names: ['Totals', 'totals 2', 'TOTALS 3'] },
  { sections: [long, long], names: ['x'.repeat(31), `${'x'.repeat(29)} 2`] },
  { sections: ['Q1/Q2: [final]', '\\?*', ''], names: ['Q1 Q2 final', 'Sheet', 'Sheet 3'] },
  { sections: [], names: ['Report'] },
])('the sections $sections become the worksheets $names', ({ sections, names }) => {
  expect(toWorksheets(sections.map((name) => ({ name, rows: [] }))).map(({ name }) => name)).toEqual(names)
})

test('the time stamp is local, with leading zeros', () => {
  expect(exportTimestamp(new Date(2024, 2, 5, 9, 7))).toBe('2024-03-05_0907')
})
