import { safeParseRouterArray, safeParseRouterParam, sanitizeRouterParams } from './router-params'

const warn = jest.spyOn(console, 'warn').mockImplementation()

test('values become text, and what has none is left out', () => {
  const circular: Record<string, unknown> = {}
  circular.self = circular
  const params = { a: 1, b: null, c: { x: 1 }, d: true, e: 'as it was', circular, call: () => 1 }
  expect(sanitizeRouterParams(params)).toEqual({ a: '1', c: '{"x":1}', d: 'true', e: 'as it was' })
  expect(warn.mock.calls).toEqual([
    ['[sanitizeRouterParams] Failed to stringify param "circular", skipping'],
    ['[sanitizeRouterParams] Unknown type for param "call": function, skipping'],
  ])
  expect(sanitizeRouterParams(undefined)).toEqual({})
})

test('received texts give back their values', () => {
  expect(safeParseRouterParam('{"x":1}')).toEqual({ x: 1 })
  expect(safeParseRouterParam('Café 12')).toBe('Café 12')
  expect(safeParseRouterParam(undefined, 'none')).toBe('none')
  expect(safeParseRouterArray('[1,2]')).toEqual([1, 2])
  expect(safeParseRouterArray('{"x":1}')).toEqual([])
  expect(safeParseRouterArray('not JSON', ['fallback'])).toEqual(['fallback'])
})
