import { storedFormsOf } from '@/services/domain/pos-service/barcodes'
import { findItemByBarcode } from '@/services/domain/pos-service/items'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useLocationStore } from '@/store/useLocationStore'
import type { CatalogItem, ItemVariation } from '@/types/catalog'

interface ScannedItem {
  item: CatalogItem | null
  /** Null when the code is the item's own. */
  matchedVariation: ItemVariation | null
}

const onlyOne = <Found>(found: Found[]): Found | undefined => (found.length === 1 ? found[0] : undefined)

/** A code of several variations names none of them. */
export function findInCatalog(items: CatalogItem[], code: string): ScannedItem {
  const forms: unknown[] = storedFormsOf(code)
  const ofVariation = onlyOne(
    items.flatMap((item) =>
      (item.variations ?? [])
        .filter((variation) => forms.includes(variation.barcode) && variation.is_active !== false)
        .map((matchedVariation) => ({ item, matchedVariation })),
    ),
  )
  const item = onlyOne(items.filter(({ barcode }) => forms.includes(barcode))) ?? null
  return ofVariation ?? { item, matchedVariation: null }
}

/** The catalog in memory answers at once, offline too. Only what it does not know is asked for elsewhere. */
export async function findScannedItem(code: string): Promise<ScannedItem> {
  const locationId = useLocationStore.getState().currentLocation?.id
  const key = queryKeys.items.list({ includeInactive: false, locationId })
  const known = findInCatalog(queryClient.getQueryData<CatalogItem[]>(key) ?? [], code)
  return known.item ? known : findItemByBarcode(code)
}
