import { SYSTEM_UNITS } from '@/services/domain/pos-service/system-units'

import { findDuplicate, listMissingStandardUnits } from './creation/new-unit'
import { groupAlphabetically, groupOwnUnits, groupStandardUnits, searchUnits } from './list/unit-groups'
import { precisionSuffix } from './precision'
import { toUnitRow } from './tab/unit-row'

const inCategories = (...categories: (string | null)[]) =>
  categories.map((category) => ({ name: 'Any', abbreviation: 'a', category }))

test.each([
  { group: groupStandardUnits, units: SYSTEM_UNITS, order: 'Weight Volume Length Area Count Time' },
  {
    group: groupOwnUnits,
    units: inCategories('Custom', 'Weight', null, 'Count', 'Area'),
    order: 'Count Area Other Weight Custom',
  },
  { group: groupAlphabetically, units: inCategories(null, 'Weight', 'Custom'), order: 'Custom Weight other' },
])('groups read $order', ({ group, units, order }) => {
  expect(group(units).map(({ category }) => category)).toEqual(order.split(' '))
})

test.each([
  { typed: 'SQ', found: 4 },
  { typed: 'kg', found: 1 },
  { typed: 'kg ', found: 0 },
  { typed: '  ', found: 31 },
])('a search for "$typed" finds $found standard units', ({ typed, found }) => {
  expect(searchUnits(SYSTEM_UNITS, typed)).toHaveLength(found)
})

test('a name in any case hides a standard unit, an abbreviation does not', () => {
  const missing = listMissingStandardUnits([
    { name: 'KILOGRAM', abbreviation: 'kilo' },
    { name: 'Tin', abbreviation: 't' },
  ])
  expect(SYSTEM_UNITS.filter((unit) => !missing.includes(unit))).toMatchObject([{ name: 'Kilogram' }])
})

test.each([
  { why: 'the name as stored', name: 'kilogram', abbreviation: 'x', taken: 'Kilogram' },
  { why: 'the abbreviation as stored', name: 'Keg', abbreviation: 'KG', taken: 'kg' },
  { why: 'the name before the abbreviation', name: 'sack', abbreviation: 'kg', taken: 'Sack' },
  { why: 'nothing', name: 'Crate', abbreviation: 'cr', taken: null },
])('a duplicate is reported by $why', ({ taken, ...wanted }) => {
  const existing = [
    { name: 'Kilogram', abbreviation: 'kg' },
    { name: 'Sack', abbreviation: '' },
  ]
  expect(findDuplicate(existing, wanted)).toBe(taken)
})

test.each([
  { name: 'Sack', precision: 0, shown: ['sac', ''] },
  { name: 'Sack', precision: 5, shown: ['sac', '.00000'] },
  { name: 'Sack', precision: 9, shown: ['sac', '.000'] },
  { name: '', precision: null, shown: ['unit', '.000'] },
])('"$name" without an abbreviation, precision $precision, shows $shown', ({ shown, ...unit }) => {
  const row = toUnitRow({ id: '1', abbreviation: '', ...unit })
  expect([row.abbreviation, precisionSuffix(row.precision)]).toEqual(shown)
})
