import { getCatalogGeneration } from '@/services/platform/database/catalog-commit'
import { listTouchedRecords } from '@/services/platform/database/catalog-touched'
import { getDatabase } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import { CATALOG_SNAPSHOT_SCHEMA_VERSION, type CatalogSnapshot } from '@/types/catalog-snapshot'
import { isNoAnswer } from '@/utils/errors'

import { checksumOf, checksumOfText } from './checksum'
import { type CatalogLists, toCatalogRows } from './rows'

const TABLES = ['categories', 'departments', 'units', 'discounts', 'items'] as const

/** A long list takes several answers. All but the first have items alone. */
interface ChangesAnswer extends Partial<CatalogLists> {
  /** Where the next read of changes begins. */
  next: string
  /** Set when there are more items. */
  rest?: string | null
  gone?: string[]
  counts?: Record<string, number>
}

interface ChangesRequest {
  since?: string
  touchedIds?: readonly string[]
  after?: string
}

async function ask(
  locationId: string,
  { since, touchedIds, after }: ChangesRequest = {},
): Promise<ChangesAnswer> {
  const { data, error } = await supabase.rpc('catalog_changes', {
    p_location_id: locationId,
    p_since: since,
    p_also: touchedIds as string[],
    p_after: after,
  })
  if (error) throw new Error(error.message, { cause: error })
  return data as unknown as ChangesAnswer
}

/** Asked before a whole read: the next read of changes begins here. Null with an older backend, which cannot tell. */
export const askForCatalogPosition = (locationId: string): Promise<string | null> =>
  ask(locationId).then(
    ({ next }) => next,
    (error) => {
      if (isNoAnswer(error)) throw error
      console.warn('[CatalogSnapshot] The next read will be of the whole catalog again:', error)
      return null
    },
  )

/** Joins several answers. Of a row that comes twice, the later one counts. */
function collect() {
  const found = new Map<string, { list: (typeof TABLES)[number]; row: object }>()
  const gone = new Set<string>()
  return {
    add(answer: ChangesAnswer) {
      for (const id of answer.gone ?? []) {
        found.delete(id)
        gone.add(id)
      }
      for (const list of TABLES) {
        for (const row of answer[list] ?? []) {
          const { id } = row as { id: string }
          found.set(id, { list, row })
          gone.delete(id)
        }
      }
    },
    end: () => ({
      rows: Object.fromEntries(
        TABLES.map((name) => [
          name,
          [...found.values()].flatMap(({ list, row }) => (list === name ? [row] : [])),
        ]),
      ) as CatalogLists,
      gone: [...gone],
    }),
  }
}

/** Null when the whole catalog has to be read. */
async function askForAll(locationId: string, since: string, touchedIds: readonly string[]) {
  const changes = collect()
  for (let request: ChangesRequest = { since, touchedIds }; ;) {
    const first = await ask(locationId, request)
    const { next, counts } = first
    if (!counts) return null
    changes.add(first)
    if (!first.rest) return { ...changes.end(), next, counts }
    for (let last = first; last.rest;) {
      last = await ask(locationId, { ...request, after: last.rest })
      changes.add(last)
    }
    // More may have changed between these answers: ask again, until a single answer has all changes.
    request = { since: next }
  }
}

/** What has changed since the catalog was last read. Null when it has to be read whole. */
export async function fetchCatalogChanges(
  userId: string,
  locationId: string,
): Promise<CatalogSnapshot | null> {
  const lastRead = await getCatalogGeneration(userId, locationId)
  if (!lastRead?.readTo || lastRead.schemaVersion !== CATALOG_SNAPSHOT_SCHEMA_VERSION) return null
  const touchedIds = await listTouchedRecords(getDatabase()!)
  const answer = await askForAll(locationId, lastRead.readTo, touchedIds)
  if (!answer) return null

  const { rows, gone, next, counts } = answer
  const body = { userId, locationId, ...(await toCatalogRows(rows, userId, locationId)) }
  // A checksum of the whole catalog would take as long as reading it: this one continues that of the last read.
  const isSame = gone.length === 0 && TABLES.every((list) => body[list].length === 0)
  const checksum = isSame
    ? lastRead.checksum
    : checksumOfText([lastRead.checksum, await checksumOf(body), ...gone].join())
  const now = new Date()
  return {
    schemaVersion: CATALOG_SNAPSHOT_SCHEMA_VERSION,
    generation: `${now.getTime()}-${checksum}`,
    fetchedAt: now.toISOString(),
    checksum,
    readTo: next,
    changes: { since: lastRead.readTo, touchedIds, gone, counts },
    ...body,
  }
}
