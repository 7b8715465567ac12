import { formatBarcode } from '@/services/domain/pos-service/barcodes'

import { keyOf, type StoredItem } from './library'
import type { ImportedItem } from './row-mapping'

/** What tells an item from others. */
export interface Identity {
  label: string
  name: string
  category: string
  codes: string[]
}

const identify = (
  label: string,
  category: string | undefined,
  parts: { barcode?: string | null }[],
): Identity => ({
  label,
  name: keyOf(label),
  category: keyOf(category ?? ''),
  codes: parts.flatMap(({ barcode }) => (barcode ? formatBarcode(barcode) : [])),
})

export const identityOf = (item: ImportedItem) =>
  identify(item.name, item.categoryName, [item, ...item.variations])

export const identityOfStored = (item: StoredItem) =>
  identify(item.name, item.category?.name, [item, ...item.variations.filter(({ is_active }) => is_active)])

/** Tells two items apart: by their barcodes, or by name and category where one of them has none. */
export function openIdentities() {
  /** From a barcode to its item. */
  const codes = new Map<string, Identity>()
  const names = new Set<string>()
  const namesWithoutCode = new Set<string>()
  const nameOf = ({ name, category }: Identity) => JSON.stringify([name, category])
  return {
    has: (item: Identity): boolean =>
      item.codes.some((code) => codes.has(code)) ||
      (item.codes.length > 0 ? namesWithoutCode : names).has(nameOf(item)),
    /** Another item that has one of the barcodes, if no item has this name. */
    findOtherOwner(item: Identity): Identity | undefined {
      const owners = item.codes.flatMap((code) => codes.get(code) ?? [])
      const isNamed = names.has(nameOf(item)) || owners.some(({ name }) => name === item.name)
      return isNamed ? undefined : owners[0]
    },
    add(item: Identity): void {
      item.codes.forEach((code) => codes.set(code, codes.get(code) ?? item))
      names.add(nameOf(item))
      if (item.codes.length === 0) namesWithoutCode.add(nameOf(item))
    },
  }
}
