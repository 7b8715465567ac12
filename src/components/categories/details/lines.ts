import type { CategoryDetails, CategoryWithCounts } from '@/services/domain/pos-service/categories'
import type { CatalogItem } from '@/types/catalog'
import { filterItemsBySearchQuery } from '@/utils/item-search'

/** Where the contents are shown: over the tab, over a category there, or by address. */
export type DetailsKind = 'category' | 'subcategory' | 'route'

export type Line = { id: string } & (
  | { type: 'subcategories' | 'items'; count: number }
  | { type: 'subcategory'; subcategory: CategoryWithCounts }
  | { type: 'item'; item: CatalogItem }
  | { type: 'no items' }
)

const named = <Row extends { name: string }>(rows: Row[], search: string) =>
  search.trim() ? rows.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase())) : rows

/** Both sections as one list, so that of thousands of items only the visible ones are drawn. */
export function listLines(
  details: Omit<CategoryDetails, 'category'>,
  search: string,
  kind: DetailsKind,
): Line[] {
  const subcategories = kind === 'subcategory' ? [] : named(details.subcategories, search)
  const items =
    kind === 'route' ? named(details.items, search) : filterItemsBySearchQuery(details.items, search)

  const lines: Line[] = []
  if (subcategories.length > 0)
    lines.push({ id: 'subcategories', type: 'subcategories', count: subcategories.length })
  for (const subcategory of subcategories)
    lines.push({ id: subcategory.id, type: 'subcategory', subcategory })
  lines.push({ id: 'items', type: 'items', count: items.length })
  for (const item of items) lines.push({ id: item.id, type: 'item', item })
  if (items.length === 0) lines.push({ id: 'no items', type: 'no items' })
  return lines
}
