import { notifyManager, type QueryKey } from '@tanstack/react-query'

import {
  listItemOrder,
  readCachedCatalog,
  readCachedItems,
  readCachedLists,
} from '@/services/app/startup/cache'
import { formatDisplayValue } from '@/services/domain/discount-service/rules'
import { buildCategoryHierarchy } from '@/services/domain/pos-service/category-tree'
import type { StockChange } from '@/services/platform/database/backend-stock'
import { appEvents } from '@/services/platform/events'
import { recordPerformanceMetric } from '@/services/platform/performance-spans'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { CatalogCommitResult, CatalogSnapshot } from '@/types/catalog-snapshot'
import { filterItemsBySearchQuery } from '@/utils/item-search'

interface ItemListFilters {
  categoryId?: string | null
  includeInactive?: boolean
  locationId?: string | null
  searchQuery?: string
}

const isActive = ({ is_active }: CatalogItem) => is_active !== false

function groupByCategory(items: CatalogItem[]) {
  const groups = new Map<string | null | undefined, CatalogItem[]>()
  for (const item of items) {
    const group = groups.get(item.category_id)
    if (group) group.push(item)
    else groups.set(item.category_id, [item])
  }
  return groups
}

/** Renews the list of all items, and every other list that a screen has asked for, such as that of one category. */
function publishItems(items: CatalogItem[], locationId: string) {
  const byId = new Map<unknown, CatalogItem>(items.map((item) => [item.id, item]))
  const byCategory = groupByCategory(items)
  const whole = queryClient.setQueryData(
    queryKeys.items.list({ includeInactive: false, locationId }),
    items.filter(isActive),
  )
  const lists = queryClient.getQueriesData<CatalogItem[]>({ queryKey: queryKeys.items.lists() })
  for (const [queryKey, cached = []] of lists) {
    const filters = (queryKey[2] ?? {}) as ItemListFilters
    const { categoryId, includeInactive, searchQuery, locationId: listed, ...others } = filters
    // Leaves out lists of other locations, and lists in pages.
    if (cached === whole || (listed && listed !== locationId) || Object.keys(others).length > 0) continue
    const inCategory = categoryId ? (byCategory.get(categoryId) ?? []) : items
    // The catalog has no inactive rows: a list that shows them keeps those it has read itself.
    const shown = includeInactive
      ? [...inCategory, ...cached.filter((item) => !isActive(item) && !byId.has(item.id))]
      : inCategory.filter(isActive)
    queryClient.setQueryData(queryKey, filterItemsBySearchQuery(shown, searchQuery))
  }

  // Only records that were asked for: an entry for each of 10,000 items would hold up the screen for a second on a slow
  // tablet, and with it every later look through the cache.
  for (const [queryKey] of queryClient.getQueriesData({ queryKey: queryKeys.items.details() })) {
    const item = byId.get(queryKey[2])
    if (item) queryClient.setQueryData(queryKey, item)
  }
}

function publishLists({ userId, locationId, ...snapshot }: CatalogSnapshot) {
  const here = { includeInactive: false, locationId }
  const lists: [QueryKey, unknown][] = [
    [queryKeys.categories.list(here), snapshot.categories],
    [queryKeys.categories.hierarchy(locationId), snapshot.categories],
    [queryKeys.departments.list(here), snapshot.departments],
    [queryKeys.units.list({ userId, includeInactive: false }), snapshot.units],
    [queryKeys.units.system(), snapshot.units.filter((unit) => unit.is_system)],
    [queryKeys.discounts.active(locationId), snapshot.discounts],
  ]
  for (const [queryKey, rows] of lists) queryClient.setQueryData(queryKey, rows)
}

/** A refresh can end after the register was moved to another location or signed out. */
const isCurrent = ({ userId, locationId }: CatalogSnapshot) =>
  useAuthStore.getState().user?.id === userId &&
  useLocationStore.getState().currentLocation?.id === locationId

/** Makes a whole catalog of mere changes: the list on the screens, with the changed rows as this device now has them. */
async function completeChanges(committed: CatalogCommitResult): Promise<CatalogCommitResult> {
  const { generation, snapshot } = committed
  const { userId, locationId, items, changes } = snapshot
  const wholeKey = queryKeys.items.list({ includeInactive: false, locationId })
  const readShown = () =>
    new Map(queryClient.getQueryData<CatalogItem[]>(wholeKey)?.map((item) => [item.id, item]))
  const before = readShown()
  const ids = [...items.map(({ id }) => id), ...(changes?.gone ?? [])]
  const keepPlaces = items.every(({ id, name }) => before.get(id)?.name === name)
  // New or renamed items need a new order. A deleted item may also be back, because an edit of it waits here.
  const order =
    (!keepPlaces || ids.some((id) => !before.has(id))) && (await listItemOrder(userId, locationId))
  const [lists, changed] = await Promise.all([
    readCachedLists(userId, locationId),
    readCachedItems(userId, locationId, ids),
  ])

  // Read again: a sale may have lowered a stock meanwhile.
  const shown = readShown()
  const present = new Set(changed.map(({ id }) => id))
  for (const id of ids) if (!present.has(id)) shown.delete(id)
  for (const item of changed) shown.set(item.id, item)
  // The screens had no list yet, or another one than this device.
  if (shown.size !== generation.itemCount) return readCachedCatalog(userId, locationId)
  const whole = order ? order.flatMap((id) => shown.get(id) ?? []) : [...shown.values()]
  return { generation, snapshot: { ...snapshot, ...lists, items: whole } }
}

/** Brings a committed catalog onto the screens, all of it at once. */
export function publishCatalogSnapshot(committed: CatalogCommitResult): void | Promise<void> {
  if (!isCurrent(committed.snapshot)) return
  if (committed.snapshot.changes) return completeChanges(committed).then(show)
  show(committed)
}

function show({ generation, snapshot }: CatalogCommitResult): void {
  if (!isCurrent(snapshot)) return
  const startedAt = Date.now()
  const published: CatalogSnapshot = {
    ...snapshot,
    categories: buildCategoryHierarchy(snapshot.categories),
    discounts: snapshot.discounts.map((discount) => ({
      ...discount,
      displayValue: formatDisplayValue(discount),
    })),
  }
  notifyManager.batch(() => {
    publishLists(published)
    publishItems(published.items, published.locationId)
    usePOSDataStore.getState().publishCatalogGeneration({ generation, snapshot: published })
  })
  recordPerformanceMetric('catalog.publish', startedAt, {
    generation: generation.generation,
    items: snapshot.items.length,
    categories: snapshot.categories.length,
  })
}

// Stock alone

/** By id, the variations of these items as the location's whole list has them. Null without that list. */
export function findShownVariations(
  changes: readonly StockChange[],
  locationId: string,
): Map<string, ItemVariation> | null {
  const itemIds = new Set(changes.map(({ item_id }) => item_id))
  const items = queryClient.getQueryData<CatalogItem[]>(
    queryKeys.items.list({ includeInactive: false, locationId }),
  )
  if (!items) return null
  const variations = items.filter(({ id }) => itemIds.has(id)).flatMap((item) => item.variations ?? [])
  return new Map(variations.map((variation) => [variation.id, variation]))
}

/** Puts new stocks into all lists and records on the screens. Other items keep their objects and are not drawn again. */
export function publishStock(changes: readonly StockChange[]): void {
  const byId = new Map(changes.map((change) => [change.id, change]))
  const itemIds = new Set(changes.map(({ item_id }) => item_id))
  // A register is told of its own sales too, whose stock it shows already.
  const isNew = ({ id, stock_quantity }: ItemVariation) =>
    byId.has(id) && byId.get(id)!.stock_quantity !== stock_quantity
  const isChanged = ({ id, variations }: CatalogItem) => itemIds.has(id) && variations?.some(isNew)
  const withStock = (variation: ItemVariation): ItemVariation => {
    const { stock_quantity, updated_at = variation.updated_at } = byId.get(variation.id) ?? variation
    return { ...variation, stock_quantity, updated_at }
  }
  const renew = (item: CatalogItem) =>
    isChanged(item) ? { ...item, variations: item.variations?.map(withStock) } : item

  const cache = queryClient.getQueryCache()
  notifyManager.batch(() => {
    for (const family of [queryKeys.items.lists(), queryKeys.items.details()]) {
      for (const { queryKey, state } of cache.findAll({ queryKey: family })) {
        const cached = state.data as CatalogItem[] | CatalogItem | null | undefined
        if (!cached || !(Array.isArray(cached) ? cached.some(isChanged) : isChanged(cached))) continue
        // Only the stock is new: the data stays as old, or as outdated, as it was.
        const renewed = Array.isArray(cached) ? cached.map(renew) : renew(cached)
        queryClient.setQueryData(queryKey, renewed, { updatedAt: state.dataUpdatedAt })
        if (state.isInvalidated) cache.find({ queryKey })?.invalidate()
      }
    }
  })
}

/** Shows the new stock after a sale made here: offline no feed does, and the cart would take what is sold out. */
export const followLocalStock = (): (() => void) => appEvents.on('LOCAL_STOCK_CHANGED', publishStock)
