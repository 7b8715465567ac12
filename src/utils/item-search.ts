import type { CatalogItem, ItemVariation } from '@/types/catalog'

interface SearchableItem extends Partial<
  Pick<CatalogItem, 'name' | 'description' | 'stock_keeping_unit' | 'barcode'>
> {
  variations?: Partial<Pick<ItemVariation, 'name' | 'barcode' | 'sku' | 'gtin'>>[] | null
}

const searchTexts = new WeakMap<SearchableItem, { fingerprint: string; text: string }>()

/** Nobody can type the character between the fields, so no search matches across two of them. */
export function getItemSearchFingerprint(item: SearchableItem): string {
  const variations = item.variations ?? []
  const values: unknown[] = [item.name, item.description, item.stock_keeping_unit, item.barcode]
  values.push(variations.length)
  for (const { name, barcode, sku, gtin } of variations) values.push(name, barcode, sku, gtin)
  return values.join('\0')
}

/** Lower-casing all items at each key press is too slow. The fingerprint shows whether an item has changed. */
export function getItemSearchText(item: SearchableItem): string {
  const fingerprint = getItemSearchFingerprint(item)
  const cached = searchTexts.get(item)
  if (cached?.fingerprint === fingerprint) return cached.text
  const text = fingerprint.toLowerCase()
  searchTexts.set(item, { fingerprint, text })
  return text
}

export const normalizeItemSearchQuery = (query: unknown): string =>
  String(query ?? '')
    .toLowerCase()
    .trim()

/** The query must be normalised. */
export const itemMatchesSearchQuery = (item: SearchableItem, query: string): boolean =>
  query === '' || getItemSearchText(item).includes(query)

export function filterItemsBySearchQuery<Item extends SearchableItem>(items: Item[], query: unknown): Item[] {
  const normalized = normalizeItemSearchQuery(query)
  return normalized === '' ? items : items.filter((item) => itemMatchesSearchQuery(item, normalized))
}
