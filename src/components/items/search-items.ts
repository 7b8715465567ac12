import { storedFormsOf } from '@/services/domain/pos-service/barcodes'
import type { CatalogItem } from '@/types/catalog'
import { getItemSearchText, normalizeItemSearchQuery } from '@/utils/item-search'

/** Made at a list's first search, so that each further key only compares. Lists are never changed in place. */
const textsOfLists = new WeakMap<CatalogItem[], string[]>()

/** A scanned code also finds the item that has it stored with hyphens. */
export function searchItems(items: CatalogItem[], typed: string): CatalogItem[] {
  const query = normalizeItemSearchQuery(typed)
  if (!query) return items
  const texts = textsOfLists.get(items) ?? items.map(getItemSearchText)
  textsOfLists.set(items, texts)
  const [plain, formatted] = storedFormsOf(query)
  const matches = (text = '') => text.includes(plain) || (formatted !== plain && text.includes(formatted))
  return items.filter((_, index) => matches(texts[index]))
}
