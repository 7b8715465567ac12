import { formatCompletion, formatOrderTime } from './order-texts'

test.each([
  { why: 'less than a day ago', created: new Date(2026, 2, 9, 17, 5), text: '0 days ago at 17:05' },
  { why: 'just under a week ago', created: new Date(2026, 2, 3, 9, 1), text: '6 days ago at 09:01' },
  { why: 'a week ago', created: new Date(2026, 2, 3, 9, 0), text: '3 Mar, 09:00' },
])('formatOrderTime: $why', ({ created, text }) => {
  expect(formatOrderTime(created.toISOString(), new Date(2026, 2, 10, 9, 0))).toBe(text)
})

test('a time that is called EAT is East African time', () => {
  expect(formatCompletion('2026-03-03T22:30:00+00:00')).toBe('Completed 4 Mar, 01:30 EAT')
})

test('the completion is told also on an engine that knows no offsets of zones', () => {
  const formats = jest.spyOn(Intl, 'DateTimeFormat').mockImplementation(() => {
    throw new RangeError('Invalid timeZoneName')
  })
  // The library keeps the formats that it has made.
  jest.isolateModules(() => {
    const texts: { formatCompletion: typeof formatCompletion } = require('./order-texts')
    expect(texts.formatCompletion('2026-03-03T22:30:00+00:00')).toBe('Completed 4 Mar, 01:30 EAT')
  })
  formats.mockRestore()
})
