import { addKey, findScan, type TypedKeys } from './typed-scan'

const keepAll = (typed: string) => typed

/** Types at the end of a field that keeps what `filter` leaves of its text. */
function type(keys: string, { from = '', gap = 20, filter = keepAll, ...use }) {
  let fieldText = from
  let typed: TypedKeys | null = null
  for (const [index, key] of [...keys].entries()) {
    typed = addKey(typed, fieldText, fieldText + key, index * gap)
    fieldText = filter(fieldText + key)
  }
  const scan = typed && findScan(typed, use)
  return scan && [scan.before, scan.code]
}

test('a code is never cut: not by a pause within it, and not where two keys come as one', () => {
  let typed = addKey(null, '', '4', 0)
  const texts = [
    '40',
    '4006',
    '40063',
    '400638',
    '4006381',
    '40063813',
    '400638133',
    '4006381333',
    '4006381333931',
  ]
  for (const [index, text] of texts.entries())
    typed = addKey(typed, '', text, index < 3 ? 20 : 400 + index * 20)
  expect(findScan(typed!)).toEqual({ before: '', code: '4006381333931' })
})

test.each([
  { why: 'a price with a comma', typed: '2,500', gaps: [200, 200, 200, 200] },
  { why: 'a quantity', typed: '24', gaps: [150] },
])('a scan that follows at once on $why typed by hand leaves that as it is', ({ typed, gaps }) => {
  let [fieldText, at]: [string, number] = ['', 0]
  let keys: TypedKeys | null = null
  for (const [index, key] of [...typed, ...'5449000000996'].entries()) {
    at += index < typed.length ? (gaps[index - 1] ?? 0) : index === typed.length ? 350 : 10
    keys = addKey(keys, fieldText, fieldText + key, at)
    fieldText += key
  }
  expect(findScan(keys!, { isForNumbers: true })).toEqual({ before: typed, code: '5449000000996' })
})

test.each([
  { why: 'into an empty name', keys: '4006381333931', found: ['', '4006381333931'] },
  { why: 'behind a name', keys: '96385074', from: 'Tea ', found: ['Tea ', '96385074'] },
  {
    why: 'into a field that keeps four digits',
    keys: '4006381333931',
    filter: (typed: string) => typed.slice(0, 4),
    found: ['', '4006381333931'],
  },
  { why: 'a short one with its Enter, into a description', keys: 'AB1234\n', found: ['', 'AB1234'] },
  { why: 'on a tablet that is slow to draw', keys: '4006381333931', gap: 400, found: ['', '4006381333931'] },
  { why: 'no more than a quick price', keys: '15000', found: null },
  { why: 'a short one on such a tablet', keys: '96385074', gap: 400, found: ['', '96385074'] },
  { why: 'a price with a right check digit', keys: '17000000', gap: 200, isForNumbers: true, found: null },
  { why: 'a short one into a price', keys: '96385074', isForNumbers: true, found: ['', '96385074'] },
  { why: 'a long number typed by hand', keys: '4006381333932', gap: 200, found: null },
  { why: 'words', keys: 'Green tea', found: null },
  { why: 'with its Enter, into a note', keys: '96385074\n', isForOtherThings: true, found: ['', '96385074'] },
  { why: 'an amount in a hurry', keys: '150000\n', gap: 100, isForOtherThings: true, found: null },
  {
    why: 'a phone number typed by hand that passes for a code',
    keys: '255712345677\n',
    gap: 150,
    isForOtherThings: true,
    found: null,
  },
])('what a scanner types, $why', ({ keys, found, ...field }) => {
  expect(type(keys, field)).toEqual(found)
})
