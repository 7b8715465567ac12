import { findRefusal, withTypedPart } from './moments'

const selection = new Date('2025-03-15T10:30:20')

test.each([
  ['date', '2025-02-28', '2025-02-28T10:30:20'],
  ['time', '8:15', '2025-03-15T08:15:20'],
  ['date', '2025-02-30', null],
  ['time', '24:00', null],
  ['time', '10:60', null],
  ['time', '', null],
] as const)('the typed %s "%s" gives %s', (part, text, moment) => {
  expect(withTypedPart(selection, part, text)).toEqual(moment && new Date(moment))
})

test.each([
  ['2025-03-15T10:31', 'later than now'],
  ['2024-12-31T23:59', 'earlier than January 1, 2025'],
  ['2025-01-01T00:00', null],
])('%s is refused as %s', (moment, reason) => {
  const refusal = findRefusal(new Date(moment), { minDate: new Date(2025, 0, 1) }, selection)
  expect(refusal).toEqual(reason && expect.stringContaining(reason))
})
