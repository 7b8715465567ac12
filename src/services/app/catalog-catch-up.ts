import { pause } from '@/utils/time'

import { refreshAndPublishCatalogSnapshot } from './catalog-snapshot-runtime'
import { catalogReadsBegun, findLastCatalogRead, whenCatalogReadEnded } from './catalog-snapshot-service'

// A whole catalog is megabytes of mobile data, and over a slow line even its changes take seconds. So it is read only
// when something may have changed since the last read began.

/** The feed starts when the sale screen is open, which takes this long at most. */
const FEED_WAIT_MS = 10_000
/** A read this recent is enough while the feed is live. Later, the feed's connection may have died unnoticed. */
const SAME_OCCASION_MS = 30_000
/** The feed tells of a write a moment after the write's answer, and collects changes for 250 ms. */
const QUIET_MS = 750
const MOST_QUIET_WAITS = 20
const LOOK_MS = 50

type Refresh = (userId: string, locationId: string) => Promise<unknown>

/** Reads are numbered. Reads the catalog, unless one with a higher number than `outdatedRead` has succeeded. */
async function readIfOutdated(outdatedRead: number, userId: string, locationId: string, refresh: Refresh) {
  await whenCatalogReadEnded(userId, locationId)
  if ((findLastCatalogRead(userId, locationId)?.number ?? 0) <= outdatedRead)
    await refresh(userId, locationId)
}

/** What the catalog's change feed knows. */
interface Watch {
  userId: string
  locationId: string
  isLive: boolean
  /** Counts the bursts that asked for a refresh. */
  requests: number
  /** The number of the last read that began before the last request, and may have missed the change. */
  outdatedRead: number
  /** Never throws. */
  answer: () => Promise<void>
}

let current: Watch | null = null
let holds = 0

/** For the change feed, which reports here. */
export function watchCatalog(userId: string, locationId: string, refresh: Refresh) {
  const isWanted = () => current === watch && holds === 0
  const watch: Watch = {
    userId,
    locationId,
    isLive: false,
    requests: 0,
    outdatedRead: -1,
    answer: () =>
      readIfOutdated(watch.outdatedRead, userId, locationId, async () => {
        if (isWanted()) await refresh(userId, locationId)
      }).catch((error) => console.warn('[CatalogRealtime] Catalog refresh failed:', error)),
  }
  current = watch
  return {
    setLive: (isLive: boolean) => void (watch.isLive = isLive),
    requestRefresh() {
      watch.requests++
      watch.outdatedRead = catalogReadsBegun()
    },
    /** Makes the refresh that is owed, also one that failed before. */
    answer: async () => (isWanted() ? watch.answer() : undefined),
    end() {
      if (current === watch) current = null
    },
  }
}

async function waitForLiveFeed(userId: string, locationId: string): Promise<Watch | null> {
  for (let waited = 0; waited < FEED_WAIT_MS; waited += LOOK_MS) {
    if (current?.isLive && current.userId === userId && current.locationId === locationId) return current
    await pause(LOOK_MS)
  }
  return null
}

async function waitForQuiet(): Promise<void> {
  for (let waits = 0; current && waits < MOST_QUIET_WAITS; waits++) {
    const { requests } = current
    await pause(QUIET_MS)
    if (current?.requests === requests) return
  }
}

/**
 * Brings the catalog up to date after a start, a resume or a reconnect. All who ask on one occasion, and the feed, share
 * one read. It waits until the feed is live, or changes just before that would be missed. Rejects when the read fails.
 */
export async function catchUpCatalog(userId: string, locationId: string): Promise<void> {
  const readBefore = catalogReadsBegun()
  const feed = await waitForLiveFeed(userId, locationId)
  // The feed must first have told of the writes under `holdCatalogRefreshes`, or they would ask for a second read.
  if (feed && holds > 0) await waitForQuiet()
  const age = Date.now() - (findLastCatalogRead(userId, locationId)?.endedAt ?? 0)
  const isSameOccasion = feed && age >= 0 && age < SAME_OCCASION_MS
  const outdatedRead = Math.max(feed?.outdatedRead ?? 0, isSameOccasion ? 0 : readBefore)
  await readIfOutdated(outdatedRead, userId, locationId, refreshAndPublishCatalogSnapshot)
}

/** For the end of work under `holdCatalogRefreshes`: reads its result, so that the feed need not. Can reject. */
export async function readOwnChanges(userId: string, locationId: string): Promise<void> {
  const readBefore = catalogReadsBegun()
  await waitForQuiet()
  await readIfOutdated(readBefore, userId, locationId, refreshAndPublishCatalogSnapshot)
}

/**
 * For work that changes many catalog rows: the feed refreshes once after it instead of all along, and not at all when
 * somebody has read the catalog since the last change. Stock is still updated. The caller does not wait for the refresh.
 */
export async function holdCatalogRefreshes<Result>(work: () => Promise<Result>): Promise<Result> {
  holds++
  try {
    return await work()
  } finally {
    void waitForQuiet().then(() => (--holds === 0 ? current?.answer() : undefined))
  }
}
