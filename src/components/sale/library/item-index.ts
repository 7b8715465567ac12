import { departmentIdOf } from '@/services/domain/shared/item-department'
import type { CatalogItem } from '@/types/catalog'
import { getItemSearchText, normalizeItemSearchQuery } from '@/utils/item-search'

import type { CategoryLevels } from './category-filters'

/** The latest items in the places of those that are shown, and new ones after them. */
export function keepPlaces(shown: readonly CatalogItem[], items: readonly CatalogItem[]): CatalogItem[] {
  const places = new Map<string, CatalogItem | undefined>(shown.map(({ id }) => [id, undefined]))
  for (const item of items) places.set(item.id, item)
  return [...places.values()].filter((item) => item !== undefined)
}

/** What this operator sells, ready to be narrowed at every touch. */
export interface ItemIndex {
  all: CatalogItem[]
  byCategory: ReadonlyMap<string, CatalogItem[]>
  /** In the order of `all`, as far as they are made. */
  searchTexts: string[]
}

export function indexItems(
  items: CatalogItem[],
  { categoryIdToDept, shelfOf }: Pick<CategoryLevels, 'categoryIdToDept' | 'shelfOf'>,
  enforcedDepartmentId: string | null,
): ItemIndex {
  const isSold = (item: CatalogItem) =>
    departmentIdOf(item, (id) => categoryIdToDept.get(id)) === enforcedDepartmentId
  const all = enforcedDepartmentId ? items.filter(isSold) : items

  const byCategory = new Map<string, CatalogItem[]>()
  for (const item of all) {
    if (!item.category_id) continue
    const shelf = shelfOf.get(item.category_id) ?? item.category_id
    const listed = byCategory.get(shelf)
    if (listed) listed.push(item)
    else byCategory.set(shelf, [item])
  }
  return { all, byCategory, searchTexts: [] }
}

/** Makes the search texts of the next items, all of them unless told otherwise. True when none is missing. */
export function prepareSearch({ all, searchTexts }: ItemIndex, count = all.length): boolean {
  for (const item of all.slice(searchTexts.length, searchTexts.length + count)) {
    searchTexts.push(getItemSearchText(item))
  }
  return searchTexts.length === all.length
}

export interface ItemFilter {
  searchQuery: string
  categoryId: string | null
  subcategoryId: string | null
  /** Those of the category. */
  subcategoryIds: string[]
}

/** A search looks through every category. */
export function listItems(
  index: ItemIndex,
  { searchQuery, categoryId, subcategoryId, subcategoryIds }: ItemFilter,
): CatalogItem[] {
  const query = normalizeItemSearchQuery(searchQuery)
  if (query) {
    prepareSearch(index)
    return index.all.filter((_, position) => index.searchTexts[position]!.includes(query))
  }
  const filedUnder = (id: string) => index.byCategory.get(id) ?? []
  if (subcategoryId) return filedUnder(subcategoryId)
  return categoryId ? [categoryId, ...subcategoryIds].flatMap(filedUnder) : index.all
}
