/*
 * Checks codes in two steps: whether a text counts as a scanned code and how it is grouped, then
 * what a small catalog sells under it. The catalog mixes codes stored with and without hyphens,
 * one code shared by two items and one of an inactive variation.
 */
import { anItem, aVariation } from '@test/catalog'

import { findMatches, formatBarcode, validateBarcode } from './barcodes'

// Validity looks at the characters only, not at length or check digit. Fourteen digits are valid
// but fit no grouping, so they stay as they are.
test.each([
  { code: '4006381333931', isValid: true, formatted: '400-6381-33393-1' },
  { code: ' 036000291452\n', isValid: true, formatted: '0-36000-29145-2' },
  { code: '96385074', isValid: true, formatted: '9638-5074' },
  { code: '14006381333938', isValid: true, formatted: '14006381333938' },
  { code: ' ABCD1234 ', isValid: true, formatted: 'ABCD1234' },
  { code: 'abc123', isValid: false, formatted: 'abc123' },
  { code: 'AB 12', isValid: false, formatted: 'AB 12' },
  { code: '  ', isValid: false, formatted: '' },
  { code: null, isValid: false, formatted: '' },
])('the code $code', ({ code, isValid, formatted }) => {
  expect([validateBarcode(code), formatBarcode(code)]).toEqual([isValid, formatted])
})

const can = aVariation({ name: 'Can', barcode: 'CAN' })
const twice = aVariation({ name: 'Twice', barcode: 'TWICE' })
const cola = anItem({ name: 'Cola', barcode: 'COLA', variations: [can, twice] })
/**
 * The item and its variation share the code. A match by variation leaves out the item's own, so
 * Soda is found once.
 */
const soda = anItem({ name: 'Soda', barcode: 'TWICE', variations: [aVariation({ barcode: 'TWICE' })] })
const retired = anItem({ variations: [aVariation({ barcode: 'OLD', is_active: false })] })
/**
 * Stored with hyphens. The scanned digits find it because they are looked up in both forms.
 */
const bar = aVariation({ name: 'Bar', barcode: '400-6381-33393-1' })
const soap = anItem({ name: 'Soap', barcode: '96385074', variations: [bar] })

test.each([
  { why: 'that a variation stores with hyphens', code: '4006381333931', found: ['Soap, Bar'] },
  { why: 'typed with hyphens, and stored without', code: '9638-5074', found: ['Soap'] },
  { why: 'of one variation', code: 'CAN', found: ['Cola, Can'] },
  { why: "an item's own", code: 'COLA', found: ['Cola'] },
  { why: 'of two items, once for each', code: 'TWICE', found: ['Cola, Twice', 'Soda, Regular'] },
  { why: 'of something no longer sold', code: 'OLD', found: [] },
  { why: 'unknown', code: 'X', found: [] },
])('a code $why', ({ code, found }) => {
  const matches = findMatches([cola, soda, retired, soap], code)
  // A match by the item's own code has no variation, which leaves the item's name alone.
  const names = matches.map(({ item, matchedVariation }) =>
    [item.name, matchedVariation?.name].filter(Boolean).join(', '),
  )
  expect(names).toEqual(found)
})
