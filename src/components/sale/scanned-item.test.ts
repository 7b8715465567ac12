/*
 * States in a table which item and variation a scanned code should lead to, using a small catalog
 * built here. An unknown code is expected to give null for both, not an error.
 */
import { anItem, aVariation } from '../../../test/catalog'

import { findInCatalog } from './scanned-item'

const can = aVariation({ barcode: 'CAN' })
const cola = anItem({ barcode: 'COLA', variations: [can, aVariation({ barcode: 'TWICE' })] })
const soda = anItem({ barcode: 'TWICE', variations: [aVariation({ barcode: 'TWICE' })] })
/**
 * The code exists, but its only variation is inactive, so 'OLD' must count as not found.
 */
const retired = anItem({ variations: [aVariation({ barcode: 'OLD', is_active: false })] })
/**
 * The scanner's 4006381333931 has the same digits without the hyphens, so the two match only if
 * hyphens are ignored in the comparison.
 */
const bar = aVariation({ barcode: '400-6381-33393-1' })
const soap = anItem({ barcode: '9638-5074', variations: [bar] })

test.each([
  { why: 'that a variation stores with hyphens', code: '4006381333931', item: soap, matchedVariation: bar },
  { why: 'that an item stores with hyphens', code: '96385074', item: soap, matchedVariation: null },
  { why: 'of one variation', code: 'CAN', item: cola, matchedVariation: can },
  { why: "an item's own", code: 'COLA', item: cola, matchedVariation: null },
  { why: 'of two variations, but of one item', code: 'TWICE', item: soda, matchedVariation: null },
  { why: 'of something no longer sold', code: 'OLD', item: null, matchedVariation: null },
  { why: 'unknown', code: 'X', item: null, matchedVariation: null },
])('a code $why', ({ code, item, matchedVariation }) => {
  expect(findInCatalog([cola, soda, retired, soap], code)).toEqual({ item, matchedVariation })
})
