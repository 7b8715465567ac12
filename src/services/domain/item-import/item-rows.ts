import { formatBarcode } from '@/services/domain/pos-service/barcodes'
import { creationTimeOf, getEffectiveVariationTrackStock } from '@/services/domain/pos-service/variations'
import { randomUUID } from '@/services/platform/device/random'
import type { Json } from '@/types/database'

import type { StoredItem } from './library'
import { type GivenVariation, matchVariations } from './matches'
import type { ImportedItem } from './row-mapping'

// Cells that the file leaves empty are undefined. A new row then has what the backend gives to every new one.

/** Where an item belongs. */
export interface Place {
  user_id: string
  location_id: string
  category_id?: string
  department_id?: string
}

function cellsOf(
  { name, description, price, barcode, track_stock }: ImportedItem,
  { category_id, department_id }: Place,
  variations: GivenVariation[],
) {
  // Scanned, a variation's code picks that variation, and the item's own code asks which one.
  const ownCode = variations.some((variation) => variation.barcode === barcode) ? undefined : barcode
  return { name, description, price, barcode: ownCode, track_stock, category_id, department_id }
}

const toNewVariation = (
  cells: GivenVariation,
  item_id: string,
  { user_id, location_id }: Place,
  index: number,
) => ({ ...cells, id: randomUUID(), item_id, user_id, location_id, created_at: creationTimeOf(index) })

/** An item that the catalog lacks. */
export function toNewItem(item: ImportedItem, place: Place) {
  const id = randomUUID()
  const variations = matchVariations(item).map(([cells]) => cells)
  return {
    row: { ...place, ...cellsOf(item, place, variations), stock_quantity: item.stock_quantity, id },
    variations: variations.map((cells, index) => toNewVariation(cells, id, place, index)),
  }
}

/**
 * An item of the catalog takes over what the file says, and keeps the rest. But a barcode that the file gives to
 * anything is nothing else's any more. The new variations are still switched off.
 */
export function toChanges(
  item: ImportedItem,
  stored: StoredItem,
  place: Place,
  takenCodes: ReadonlySet<string>,
) {
  const matches = matchVariations(item, stored)
  const given = new Map(matches.map(([cells, variation]) => [variation, { ...cells, is_active: true }]))
  const newVariations = matches.flatMap(([cells, variation], index) =>
    variation ? [] : { ...toNewVariation(cells, stored.id, place, index), is_active: false },
  )
  function changeOf(
    row: Record<string, Json> & { barcode: string | null },
    cells: { barcode?: string },
  ): Json[] {
    const barcode = cells.barcode ?? (takenCodes.has(formatBarcode(row.barcode)) ? '' : undefined)
    const changed = Object.entries({ ...cells, barcode }).filter(
      ([column, cell]) => cell !== undefined && cell !== (row[column] ?? ''),
    )
    return changed.length > 0 ? [{ id: row.id, ...Object.fromEntries(changed) }] : []
  }
  return {
    newVariations,
    items: changeOf(stored, cellsOf(item, place, [...given.values()])),
    variations: [
      ...newVariations.map(({ id }) => ({ id, is_active: true })),
      ...stored.variations.flatMap((variation) =>
        // A stock is a count, also of what is there already: sales that are heard of later are in it.
        changeOf({ ...variation, stock_quantity: null }, given.get(variation) ?? { is_active: false }),
      ),
    ],
  }
}

/** As it is after the import. */
export const isWithoutStock = (item: ImportedItem, stored?: StoredItem): boolean =>
  matchVariations(item, stored).every(
    ([given, variation]) =>
      getEffectiveVariationTrackStock(
        item.track_stock ?? stored?.track_stock,
        given.track_stock ?? variation?.track_stock,
      ) && !(given.stock_quantity ?? variation?.stock_quantity),
  )
