import { haveTicketItemsChanged, lineMergeKey } from './line-keys'
import { buildTicketItemPayloads, parseModifiers, serializeModifiers, toTicketLine } from './records'
import { formatTimeAgo } from './ticket-age'
import { formatTicketCodeForDisplay, makeTicketCode } from './ticket-code'

const id = '9f2c1d3e-0000-4000-8000-00000000abcd'
const digits = '9F2C1D3E00004000800000000000ABCD'

test.each([
  { places: ['Café 1', '7c10'], prefix: 'CAF' },
  { places: ['飯店', '7c-10'], prefix: '7C1' },
  { places: [null, ''], prefix: 'LOC' },
])('the code of a ticket at $places begins with $prefix', ({ places, prefix }) => {
  expect(makeTicketCode(id, ...places)).toBe(prefix + digits)
})

test.each([
  { code: ` #abc${digits.toLowerCase()} `, shown: 'ABC9F2' },
  { code: `A${digits}`, shown: 'A9F2' },
  { code: `ABCD${digits}`, shown: `ABCD${digits}` },
  { code: 'abc123', shown: 'abc123' },
  { code: null, ticketId: '0a1b', shown: 'LOC0A1' },
  { code: '', ticketId: '0a1b', prefix: 'ONL', shown: 'ONL0A1' },
  { code: null, shown: 'LOC???' },
])('the code $code is shown as $shown', ({ code, ticketId, prefix, shown }) => {
  expect(formatTicketCodeForDisplay(code, ticketId, prefix)).toBe(shown)
})

test.each([
  [-5, 'Just now'],
  [0.99, 'Just now'],
  [1, '1m'],
  [60, '1h 0m'],
  [1439, '23h 59m'],
  [1440, '1d ago'],
])('an age of %s minutes reads %s', (minutes, label) => {
  expect(formatTimeAgo('2026-01-01T00:00:00Z', Date.UTC(2026, 0, 1) + minutes * 60_000)).toBe(label)
})

test.each(['{', '{"a":1}', 'null', undefined])('%s holds no modifiers', (stored) => {
  expect(parseModifiers(serializeModifiers(stored))).toEqual([])
})

const options = (...ids: string[]) => ids.map((option_id) => ({ option_id, quantity: 1 }))
const tea = { item_id: 'tea', quantity: 2, price_per_unit: 2.5, total_price: 5, modifiers: options('a', 'b') }
const bun = { item_id: 'bun', quantity: 1 }
const teaInCart = { item_id: 'tea', quantity: 2, price: 2.5, totalPrice: 5, modifiers: options('b', 'a') }

test.each([
  {
    why: 'another order and form',
    lines: [bun, { ...teaInCart, id: 'new', is_new: true }],
    isChanged: false,
  },
  { why: 'one more of a line', lines: [tea, bun, bun], isChanged: true },
  { why: 'a note', lines: [tea, { ...bun, note: 'warm' }], isChanged: true },
  {
    why: 'an option of the same price',
    lines: [{ ...tea, modifiers: options('a', 'c') }, bun],
    isChanged: true,
  },
])('a change of lines: $why', ({ lines, isChanged }) => {
  const stored = [{ ...tea, modifiers: JSON.stringify(tea.modifiers) }, bun]
  expect(haveTicketItemsChanged(stored, lines)).toBe(isChanged)
})

test('lines merge whatever the order of their options', () => {
  expect(lineMergeKey(teaInCart)).toBe(lineMergeKey(tea))
  expect(lineMergeKey({ ...tea, modifiers: options('a') })).not.toBe(lineMergeKey(tea))
})

test("a cart's line is sent with its prices, and one without any with 0", () => {
  expect(buildTicketItemPayloads(id, [teaInCart, bun], '')).toMatchObject([
    { price_per_unit: 2.5, total_price: 5, status: 'pending', location_id: null },
    { price_per_unit: 0, total_price: 0, modifiers: [] },
  ])
})

test.each([
  { item_name: 'Tea', variation_name: 'Large', shown: 'Tea (Large)' },
  { item_name: 'Tea (Large)', variation_name: 'Large', shown: 'Tea (Large)' },
  { item_name: null, variation_name: 'Large', shown: 'Item (Large)' },
  { item_name: 'Tea', variation_name: null, shown: 'Tea' },
])('$item_name in $variation_name reads $shown', ({ shown, ...names }) => {
  expect(toTicketLine({ id, quantity: 1, ...names }).item_name).toBe(shown)
})
