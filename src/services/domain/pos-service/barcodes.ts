import type { CatalogItem, ItemVariation } from '@/types/catalog'

/** Tells a scanned code from typed search words: it has only capital letters and digits. */
export const validateBarcode = (code: unknown): boolean =>
  typeof code === 'string' && /^[A-Z\d]+$/.test(code.trim())

/** EAN, UPC or GTIN, by length and check digit. One in ten other numbers of that length passes by chance. */
export function isRetailCode(code: string): boolean {
  if (!/^(\d{8}|\d{12,14})$/.test(code)) return false
  const digits = [...code].reverse().map(Number)
  return digits.reduce((sum, digit, place) => sum + digit * (place % 2 ? 3 : 1), 0) % 10 === 0
}

/** EAN-13, UPC-A and EAN-8. */
const GROUPINGS = [/^(\d{3})(\d{4})(\d{5})(\d)$/, /^(\d)(\d{5})(\d{5})(\d)$/, /^(\d{4})(\d{4})$/]

/** The retail codes in groups with hyphens, any other only trimmed. */
export function formatBarcode(code?: string | null): string {
  const trimmed = code?.trim() ?? ''
  const groups = GROUPINGS.map((grouping) => grouping.exec(trimmed)).find(Boolean)
  return groups ? groups.slice(1).join('-') : trimmed
}

/** Some forms store a code as it was scanned, others formatted. */
export function storedFormsOf(code: string): [string, string] {
  const digits = code.trim().replaceAll('-', '')
  const plain = formatBarcode(digits) === code.trim() ? digits : code
  return [plain, formatBarcode(plain)]
}

/** What a code stands for. */
export interface BarcodeMatch {
  item: CatalogItem
  /** Null when the code is the item's own. */
  matchedVariation: ItemVariation | null
}

/** All that is sold under the code. Two things may have been given the same one. */
export function findMatches(items: readonly CatalogItem[], code: string): BarcodeMatch[] {
  const forms: unknown[] = storedFormsOf(code)
  return items.flatMap((item): BarcodeMatch[] => {
    const ofVariations = (item.variations ?? []).filter(
      ({ barcode, is_active }) => forms.includes(barcode) && is_active !== false,
    )
    if (ofVariations.length > 0) return ofVariations.map((matchedVariation) => ({ item, matchedVariation }))
    return forms.includes(item.barcode) ? [{ item, matchedVariation: null }] : []
  })
}

export const nameOfMatch = ({ item, matchedVariation }: BarcodeMatch): string =>
  matchedVariation && (item.variations?.length ?? 0) > 1
    ? `${item.name}, ${matchedVariation.name}`
    : item.name
