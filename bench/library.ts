/*
 * Times what the sale screen and the items tab do with a big catalog at a touch: searching as
 * someone types, and switching the category. The sale screen's lists come from an index that is
 * built once, outside the timed part. The items tab searches the plain list of items.
 */
import { searchItems } from '@/components/items/search-items'
import { levelsOf } from '@/components/sale/library/category-filters'
import { indexItems, listItems } from '@/components/sale/library/item-index'

import { aBigSnapshot } from '../test/catalog'
import { measureTouch } from './measure'

const typed = 'freshly made 99'

export async function measureLibrary() {
  const { items, categories } = aBigSnapshot()
  const index = indexItems(items, levelsOf(categories), null)
  const everything = { searchQuery: '', categoryId: null, subcategoryId: null, subcategoryIds: [] }
  const size = `${items.length.toLocaleString('en')} items`
  await measureTouch({
    name: `Search ${size} at a keystroke`,
    // Round 0 searches for "f", round 14 for all 15 characters, and round 15 begins again, so
    // short and long searches both count.
    work: (round) =>
      void listItems(index, { ...everything, searchQuery: typed.slice(0, 1 + (round % typed.length)) }),
    limitMs: 16,
  })
  await measureTouch({
    name: `Search ${size} at a keystroke in the items tab`,
    work: (round) => void searchItems(items, typed.slice(0, 1 + (round % typed.length))),
    limitMs: 16,
  })
  await measureTouch({
    name: `Switch the category among ${size}`,
    work: (round) =>
      void listItems(index, { ...everything, categoryId: categories[round % categories.length]!.id }),
    limitMs: 16,
  })
}
