import { countries } from './countries'

test('every country stands once, and a currency has one symbol everywhere', () => {
  expect(new Set(countries.map(({ id }) => id)).size).toBe(195)
  const symbols = new Map(countries.map((country) => [country.currency_code, country.currency_symbol]))
  expect(countries.filter((one) => symbols.get(one.currency_code) !== one.currency_symbol)).toEqual([])
})

test('the frequent countries come first, the others by name', () => {
  expect(countries.slice(0, 8).map(({ id }) => id)).toEqual(['US', 'AU', 'CA', 'FR', 'IE', 'JP', 'ES', 'GB'])
  const others = countries.slice(8).map(({ name }) => name)
  expect(others).toEqual([...others].sort(new Intl.Collator('en', { sensitivity: 'base' }).compare))
})
