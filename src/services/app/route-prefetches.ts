/*
 * Lists the queries that each area of the app needs first, so that a caller can fill the query
 * cache ahead of the screen. Nothing is fetched here: a step holds keys, fetch functions and
 * freshness times, and the caller runs them. The small builders give areas that share a list the
 * same key, and so one cache entry. Their freshness times may still differ from area to area.
 */
import type { QueryKey } from '@tanstack/react-query'
import { startOfDay } from 'date-fns/startOfDay'

import { getCustomers } from '@/services/domain/customer-service'
import { discountService } from '@/services/domain/discount-service'
import { getCategories } from '@/services/domain/pos-service/categories'
import { getItems } from '@/services/domain/pos-service/items'
import { getUnits } from '@/services/domain/pos-service/units'
import { fetchTicketsByStatusCacheFirst } from '@/services/domain/ticket-service/lists'
import { queryKeys } from '@/services/platform/query-keys'
import type { TicketStatus } from '@/types/ticket'

export type PreloadRoute = 'pos' | 'items' | 'customers' | 'reports' | 'settings' | 'tickets'

interface Prefetch {
  queryKey: QueryKey
  queryFn: () => Promise<unknown>
  /**
   * In milliseconds. TanStack Query skips a prefetch while the cached data is younger than this.
   */
  staleTime: number
}

interface Step {
  /** Fetched side by side. */
  prefetches: Prefetch[]
  /** Percent done after them. */
  progress?: number
}

interface Scope {
  userId?: string
  locationId?: string
}

const MINUTE = 60_000
const DAY = 86_400_000

/**
 * Takes minutes and stores milliseconds: 2 becomes 120,000.
 */
const list = (queryKey: QueryKey, queryFn: Prefetch['queryFn'], freshMinutes: number): Prefetch => ({
  queryKey,
  queryFn,
  staleTime: freshMinutes * MINUTE,
})

/**
 * The flag is in the key as well as in the call, so the list with inactive items never overwrites
 * the one without.
 */
const items = (includeInactive: boolean, freshMinutes: number) =>
  list(queryKeys.items.list({ includeInactive }), () => getItems(undefined, includeInactive), freshMinutes)

const categories = (freshMinutes: number) =>
  list(queryKeys.categories.list({ includeInactive: false }), () => getCategories(false), freshMinutes)

const units = (includeInactive: boolean) =>
  list(queryKeys.units.list({ includeInactive }), () => getUnits(), 10)

const customers = () => list(queryKeys.customers.list(), () => getCustomers(), 5)

const discounts = ({ locationId }: Scope) =>
  list(queryKeys.discounts.active(locationId), () => discountService.getAllDiscounts(locationId), 5)

/** The open tickets of any day, and those completed today. */
function todaysTickets({ userId, locationId }: Scope): Prefetch[] {
  // Tickets are read for a user, so without one there is nothing to fetch. The tickets step is
  // still listed then, with its progress.
  if (!userId) return []
  // Midnight in the device's time zone; toISOString then writes the same moment in UTC.
  const midnight = startOfDay(Date.now())
  const today = {
    dateFrom: midnight.toISOString(),
    dateTo: new Date(midnight.getTime() + DAY).toISOString(),
  }
  // An absent date is null in the key but undefined in the call. The active tickets thus keep one
  // key from day to day, while the key of the completed ones changes with the date.
  const tickets = (status: TicketStatus, { dateFrom, dateTo }: Partial<typeof today>) =>
    list(
      [...queryKeys.tickets.byStatus(status, locationId), dateFrom ?? null, dateTo ?? null, null],
      () => fetchTicketsByStatusCacheFirst(userId, status, { dateFrom, dateTo }, locationId),
      1,
    )
  return [tickets('active', {}), tickets('completed', today)]
}

/** What an area of the app reads first, step by step. */
export function listPreloadSteps(route: PreloadRoute, scope: Scope): Step[] {
  switch (route) {
    case 'pos':
      // Items, categories and customers come first and make up 50 percent. The discounts follow in
      // a step of their own, which reports no progress.
      return [
        { prefetches: [items(false, 2), categories(5), customers()], progress: 50 },
        { prefetches: [discounts(scope)] },
      ]
    case 'items':
      // The active items come before the longer list that includes the inactive ones, so the
      // larger read does not hold up the first.
      return [
        { prefetches: [items(false, 5), categories(10), units(false)], progress: 60 },
        { prefetches: [items(true, 5)] },
      ]
    case 'customers':
      return [{ prefetches: [customers()], progress: 80 }]
    case 'reports':
      return [{ prefetches: [list(['transactions', 'recent'], async () => [], 2), customers()] }]
    case 'settings':
      return [{ prefetches: [units(true)] }]
    case 'tickets':
      return [{ prefetches: todaysTickets(scope), progress: 80 }]
    // The cases cover the whole PreloadRoute type, so only a value that got past the type check
    // ends here.
    default:
      throw new Error(`Unknown route: ${route}`)
  }
}
