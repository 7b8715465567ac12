import { formatBarcode } from '@/services/domain/pos-service/barcodes'
import type { Json } from '@/types/database'

import { identityOf, identityOfStored, openIdentities } from './identities'
import { keyOf, type StoredItem } from './library'
import { matchItems, matchVariations } from './matches'
import type { ImportedItem, MappedRow, RowFailure } from './row-mapping'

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

function isRefused(row: ImportedItem, stored?: StoredItem | null): boolean {
  try {
    return stored === null || !matchVariations(row, stored)
  } catch {
    return true
  }
}

export type ItemBook = ReturnType<typeof openItemBook>

/** What an import knows of the catalog, which its rows replace or add to. */
export function openItemBook(
  items: readonly StoredItem[],
  rows: readonly ImportedItem[],
  isReplacing: boolean,
) {
  const active = items.filter(({ is_active }) => is_active)
  const matches = matchItems(rows, isReplacing ? items : active, isReplacing)
  /** The row from which each stored or new item takes its cells: the first one that is not refused. */
  const sources = new Map<StoredItem | ImportedItem, ImportedItem>()
  for (const row of rows) {
    const stored = matches.get(row)
    if (!sources.has(stored ?? row) && !isRefused(row, stored)) sources.set(stored ?? row, row)
  }
  const givenCodes = new Set([...sources.values()].flatMap((row) => identityOf(row).codes))
  const codesOfSold = [...sources.values()].flatMap((row) => {
    const stored = matches.get(row)
    if (!stored?.is_active) return []
    const parts = [[row, stored] as const, ...matchVariations(row, stored)]
    return parts.map(([given, own]) => formatBarcode(given.barcode ?? own?.barcode))
  })
  const takenCodes = new Set([...givenCodes, ...codesOfSold])
  const identities = openIdentities()
  if (!isReplacing) active.forEach((item) => identities.add(identityOfStored(item)))
  return {
    isReplacing,
    /** What changes in one step, when all new items are stored. */
    replacement: { p_new_ids: [] as string[], p_items: [] as Json[], p_variations: [] as Json[] },
    /** What others get by the file. To one that comes back, also what others have got meanwhile. */
    codesTakenFrom: ({ is_active }: StoredItem) => (is_active ? givenCodes : takenCodes),
    /** The stored item that the row changes, if there is one. */
    findStored: (item: ImportedItem): StoredItem | undefined => matches.get(item) ?? undefined,
    /** Whether an earlier row, or the catalog, has the item. Throws for one that cannot be told from another. */
    has(item: ImportedItem): boolean {
      const other = identities.findOtherOwner(identityOf(item))
      if (other) throw new Error(`Same barcode as ${other.label}`)
      const stored = matches.get(item)
      if (stored === undefined) return identities.has(identityOf(item))
      if (!isReplacing) return true
      if (stored === null) throw new Error('Several items have this name')
      return sources.get(stored) !== item && !isRefused(item, stored)
    },
    note: (item: ImportedItem) => identities.add(identityOf(item)),
    /** The active ones that the file neither has nor fails to import. */
    listLeftOut(failed: readonly RowFailure[]): string[] {
      const staying = new Set<unknown>([...matches.values(), ...failed.map(({ name }) => keyOf(name))])
      return active.flatMap((item) => (staying.has(item) || staying.has(keyOf(item.name)) ? [] : item.id))
    },
  }
}
