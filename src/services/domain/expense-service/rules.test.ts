import { getExpenseCategoryInfo, getExpenseTypeInfo, normalizeExpenseCategoryId } from './categories'
import { progressOf, remainingOf } from './figures'

test.each([
  { why: 'a name in any case', stored: ' RENT ', key: 'rent', name: 'Rent', icon: '🏢' },
  { why: 'a key', stored: 'salaries_wages', key: 'salaries_wages', name: 'Salaries & Wages', icon: '💼' },
  {
    why: 'an older id',
    stored: 'freelancers_staff',
    key: 'salaries_wages',
    name: 'Salaries & Wages',
    icon: '💼',
  },
  { why: 'older ids match with their case', stored: 'Legal', key: 'Legal', name: 'Legal', icon: '📋' },
  { why: 'keys too', stored: 'SALARIES_WAGES', key: 'SALARIES_WAGES', name: 'SALARIES_WAGES', icon: '📋' },
  { why: 'an unknown text names itself', stored: ' Fuel', key: 'Fuel', name: ' Fuel', icon: '📋' },
  {
    why: 'a word of the language',
    stored: 'constructor',
    key: 'constructor',
    name: 'constructor',
    icon: '📋',
  },
  { why: 'none', stored: null, key: '', name: '', icon: '📋' },
])('a stored category: $why', ({ stored, key, name, icon }) => {
  expect(normalizeExpenseCategoryId(stored)).toBe(key)
  expect(getExpenseCategoryInfo(stored)).toMatchObject({ name, icon })
})

test('an expense type is found by its exact id', () => {
  expect(getExpenseTypeInfo('capex')?.shortName).toBe('CAPEX')
  expect(['OPEX', '', null].map(getExpenseTypeInfo)).toEqual([null, null, null])
})

test.each([
  { why: 'partly paid', amount: 300, paid_amount: 120, remaining: 180, progress: 40 },
  { why: 'no residue of fractions', amount: 100.1, paid_amount: 33.4, remaining: 66.7, progress: 33.37 },
  { why: 'lowered after it was paid', amount: 50, paid_amount: 100, remaining: -50, progress: 200 },
  { why: 'a bill of nothing', amount: 0, paid_amount: 0, remaining: 0, progress: 0 },
])('the figures of a bill: $why', ({ remaining, progress, ...bill }) => {
  expect(remainingOf(bill)).toBe(remaining)
  expect(progressOf(bill)).toBeCloseTo(progress)
})
