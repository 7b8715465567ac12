import { formatBarcode } from '@/services/domain/pos-service/barcodes'
import { readAll } from '@/services/domain/shared/backend-reads'
import { supabase } from '@/services/platform/supabase'
import { uuidOf } from '@/utils/uuid-of'

import { keyOf, type UserAndLocation } from './library'
import type { ImportedItem, MappedRow } from './row-mapping'

interface StoredItem {
  id: string
  name: string
  barcode: string | null
  is_active: boolean
  category: { name: string } | null
  variations: { barcode: string | null; is_active: boolean }[]
}

/** Those of the location, the deactivated ones too. */
export const readItems = ({ userId, locationId }: UserAndLocation): Promise<StoredItem[]> =>
  readAll(() =>
    supabase
      .from('pos_items')
      .select(
        'id, name, barcode, is_active, category:pos_categories(name), variations:pos_variations(barcode, is_active)',
      )
      .match({ user_id: userId, location_id: locationId }),
  )

interface Identity {
  name: string
  category?: string
  codes: (string | null | undefined)[]
}

/** Tells two items apart: by their barcodes, or by name and category where one of them has none. */
function openIdentities() {
  /** From a barcode to the name of its item. */
  const codes = new Map<string, string>()
  const names = new Set<string>()
  const namesWithoutCode = new Set<string>()
  const describe = (item: Identity) => ({
    own: item.codes.flatMap((code) => (code ? formatBarcode(code) : [])),
    name: JSON.stringify([keyOf(item.name), keyOf(item.category ?? '')]),
  })
  return {
    has(item: Identity): boolean {
      const { own, name } = describe(item)
      return own.some((code) => codes.has(code)) || (own.length > 0 ? namesWithoutCode : names).has(name)
    },
    /** The name of another item that has one of the barcodes, if no item has this name. */
    findOtherOwner(item: Identity): string | undefined {
      const { own, name } = describe(item)
      const owners = own.flatMap((code) => codes.get(code) ?? [])
      const isNamed = names.has(name) || owners.some((owner) => keyOf(owner) === keyOf(item.name))
      return isNamed ? undefined : owners[0]
    },
    add(item: Identity): void {
      const { own, name } = describe(item)
      own.forEach((code) => codes.set(code, codes.get(code) ?? item.name))
      names.add(name)
      if (own.length === 0) namesWithoutCode.add(name)
    },
  }
}

const identityOf = ({ name, categoryName, barcode, variations }: ImportedItem): Identity => ({
  name,
  category: categoryName,
  codes: [barcode, ...variations.map((variation) => variation.barcode)],
})

/** 5,000 rows take 10 seconds with 50 at once, 36 one by one, and 8 with 200, with the backend on the same machine. */
const ROWS_AT_ONCE = 50

/** A repeated row begins the next batch: only when the first is stored does it show as a repetition. */
export function inBatches(rows: readonly MappedRow[]): MappedRow[][] {
  const batches: MappedRow[][] = []
  let identities = openIdentities()
  for (const row of rows) {
    const identity = row.item && identityOf(row.item)
    const batch = batches.at(-1)
    if (!batch || batch.length === ROWS_AT_ONCE || (identity && identities.has(identity))) {
      identities = openIdentities()
      batches.push([row])
    } else batch.push(row)
    if (identity) identities.add(identity)
  }
  return batches
}

export type ItemBook = ReturnType<typeof openItemBook>

/**
 * Finds the id for each row, unless the catalog has the item. The ids are computed from the rows, so that an import
 * which was cut off can go on. If the file replaces the active items, their ids are part of that: the same file can
 * replace them again.
 */
export function openItemBook(locationId: string, items: readonly StoredItem[], overwrite: boolean) {
  const active = items.filter(({ is_active }) => is_active)
  const replacesActive = overwrite && active.length > 0
  const replacedIds = replacesActive ? active.map(({ id }) => id) : []
  const seed = uuidOf([locationId, ...replacedIds.sort()].join())
  // An item without variations was cut off before they were stored.
  const complete = new Set(items.filter(({ variations }) => variations.length > 0).map(({ id }) => id))
  const begun = new Set(items.filter(({ id }) => !complete.has(id)).map(({ id }) => id))

  const identities = openIdentities()
  for (const { name, category, barcode, variations } of replacesActive ? [] : active) {
    const sold = variations.filter(({ is_active }) => is_active)
    identities.add({ name, category: category?.name, codes: [barcode, ...sold.map((one) => one.barcode)] })
  }
  const storedIds: string[] = []
  return {
    replacedIds,
    storedIds,
    /** Null when the catalog has the item. Throws when another item has its barcode. */
    assignId(item: ImportedItem): { id: string; isStored: boolean } | null {
      let id = uuidOf(seed + JSON.stringify(item))
      // It was imported before, and deleted or renamed since.
      while (!replacesActive && complete.has(id)) id = uuidOf(id)
      if (!begun.has(id) && identities.has(identityOf(item))) {
        const other = identities.findOtherOwner(identityOf(item))
        if (other) throw new Error(`Same barcode as ${other}`)
        return null
      }
      return { id, isStored: complete.has(id) }
    },
    noteStored(item: ImportedItem, id: string): void {
      begun.delete(id)
      complete.add(id)
      identities.add(identityOf(item))
      storedIds.push(id)
    },
  }
}
