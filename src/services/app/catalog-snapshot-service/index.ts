import {
  startPerformanceSpan,
  type TraceContext,
  within,
  withPerformanceSpan,
} from '@/services/platform/performance-spans'
import { supabase } from '@/services/platform/supabase'
import {
  CATALOG_SNAPSHOT_SCHEMA_VERSION,
  type CatalogCommitResult,
  type CatalogSnapshot,
} from '@/types/catalog-snapshot'
import { yieldToTouches } from '@/utils/in-slices'
import { isNoAnswer } from '@/utils/errors'
import { createSingleFlight } from '@/utils/single-flight'

import { askForCatalogPosition, fetchCatalogChanges } from './changes'
import { checksumOf } from './checksum'
import { excludeItemsMissingActiveVariations, normalizeRecoverableCatalogReferences } from './repair'
import { fetchCatalogRows } from './rows'
import { validateCatalogSnapshot } from './validation'

// Fetching

/**
 * Asked by another account, the backend answers with empty lists, and an empty catalog would take every item off this
 * register. After a sign-out, nothing of the account may come back to the device.
 */
async function assertSignedIn(userId: string) {
  const { data, error } = await supabase.auth.getSession()
  if (data.session?.user.id !== userId) {
    throw new Error('The catalog can only be fetched in a session of its owner', { cause: error })
  }
}

async function buildSnapshot(userId: string, locationId: string): Promise<CatalogSnapshot> {
  const readTo = await askForCatalogPosition(locationId)
  const { departments, units, discounts, ...fetched } = await fetchCatalogRows(userId, locationId)
  const sellable = excludeItemsMissingActiveVariations(fetched.items).items
  await yieldToTouches()
  const { items, categories } = normalizeRecoverableCatalogReferences(
    sellable,
    fetched.categories,
    departments,
    units,
  )
  const body = { userId, locationId, categories, departments, items, units, discounts }
  const checksum = await checksumOf(body)
  const now = new Date()
  const snapshot: CatalogSnapshot = {
    schemaVersion: CATALOG_SNAPSHOT_SCHEMA_VERSION,
    generation: `${now.getTime()}-${checksum}`,
    fetchedAt: now.toISOString(),
    checksum,
    readTo,
    ...body,
  }
  validateCatalogSnapshot(snapshot)
  await yieldToTouches()
  await assertSignedIn(userId)
  return snapshot
}

/** The catalog as the backend has it, mended and checked. Throws rather than give a broken or half one. */
export const fetchCatalogSnapshot = (
  userId: string,
  locationId: string,
  context?: TraceContext,
): Promise<CatalogSnapshot> =>
  withPerformanceSpan(
    'catalog.fetch.network',
    async (span) => {
      const snapshot = await buildSnapshot(userId, locationId)
      const { items, categories, departments, units, discounts } = snapshot
      span.end({
        items: items.length,
        variations: items.reduce((sum, { variations = [] }) => sum + variations.length, 0),
        categories: categories.length,
        departments: departments.length,
        units: units.length,
        discounts: discounts.length,
      })
      return snapshot
    },
    { userId, locationId },
    context,
  )

// Refreshing

interface CatalogFetchCounters {
  requested: number
  started: number
  deduplicated: number
  completed: number
  failed: number
}

const noFetches: CatalogFetchCounters = {
  requested: 0,
  started: 0,
  deduplicated: 0,
  completed: 0,
  failed: 0,
}
const counters = { ...noFetches }

export const getCatalogFetchCounters = (): CatalogFetchCounters => ({ ...counters })
export const clearCatalogFetchCounters = (): void => void Object.assign(counters, noFetches)

interface RefreshSteps {
  /** By default reads what has changed since the last read, or the whole catalog where that will not do. */
  fetch?: (userId: string, locationId: string) => Promise<CatalogSnapshot>
  commit: (snapshot: CatalogSnapshot) => Promise<CatalogCommitResult>
  publish: (committed: CatalogCommitResult, context: TraceContext) => void | Promise<void>
}

const inFlight = createSingleFlight<CatalogCommitResult>()
const keyOf = (userId: string, locationId: string) => `${userId}:${locationId}`

export const isCatalogSnapshotRefreshInFlight = (userId: string, locationId: string): boolean =>
  inFlight.find(keyOf(userId, locationId)) !== undefined

/** Resolves at once when no read is under way. Never throws: whoever began the read handles its failure. */
export async function whenCatalogReadEnded(userId: string, locationId: string): Promise<void> {
  await inFlight.find(keyOf(userId, locationId))?.catch(() => undefined)
}

// Reads are numbered as they begin, so that it can be told whether one began after a change.
let readsBegun = 0
const lastReads = new Map<string, { number: number; endedAt: number }>()

/** The number of the read that began last. */
export const catalogReadsBegun = (): number => readsBegun

/** The last one that succeeded since the app was started. */
export const findLastCatalogRead = (userId: string, locationId: string) =>
  lastReads.get(keyOf(userId, locationId))

type Take = (snapshot: CatalogSnapshot) => Promise<CatalogCommitResult>

/** Null when the whole catalog has to be read, for whatever reason. */
async function takeChanges(userId: string, locationId: string, take: Take) {
  try {
    await assertSignedIn(userId)
    const changes = await fetchCatalogChanges(userId, locationId)
    await assertSignedIn(userId)
    return changes && (await take(changes))
  } catch (error) {
    // On a line that fails, a whole catalog would only cost more.
    if (isNoAnswer(error)) throw error
    console.warn('[CatalogSnapshot] Reading the whole catalog instead of its changes:', error)
    return null
  }
}

const runRefresh = (userId: string, locationId: string, { fetch, commit, publish }: RefreshSteps) =>
  withPerformanceSpan(
    'catalog.refresh',
    async (refresh) => {
      const context = within(refresh)
      async function take(snapshot: CatalogSnapshot) {
        const items = snapshot.items.length
        const committed = await withPerformanceSpan(
          'catalog.commit',
          () => commit(snapshot),
          { generation: snapshot.generation, items },
          context,
        )
        const { generation } = committed.generation
        await withPerformanceSpan(
          'catalog.publish.dispatch',
          async (span) => publish(committed, within(span)),
          { generation },
          context,
        )
        refresh.end({ generation, items })
        return committed
      }
      if (fetch) {
        return take(await withPerformanceSpan('catalog.fetch', () => fetch(userId, locationId), {}, context))
      }
      const byChanges = await takeChanges(userId, locationId, take)
      return byChanges ?? take(await fetchCatalogSnapshot(userId, locationId, context))
    },
    { userId, locationId, requestCount: counters.requested },
  )

/** Whoever asks while a refresh of the same catalog runs shares it. */
export function refreshCatalogSnapshot(
  userId: string,
  locationId: string,
  steps: RefreshSteps,
): Promise<CatalogCommitResult> {
  const key = keyOf(userId, locationId)
  counters.requested++
  const running = inFlight.find(key)
  if (running) {
    const duplicateCount = ++counters.deduplicated
    startPerformanceSpan('catalog.fetch.duplicate', {
      userId,
      locationId,
      deduplicated: true,
      duplicateCount,
    }).end()
    return running
  }
  counters.started++
  const number = ++readsBegun
  const refresh = () =>
    runRefresh(userId, locationId, steps).then(
      (committed) => {
        counters.completed++
        lastReads.set(key, { number, endedAt: Date.now() })
        return committed
      },
      (error) => {
        counters.failed++
        throw error
      },
    )
  return inFlight.run(refresh, key)
}
