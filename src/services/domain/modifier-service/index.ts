import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { getCurrentUserId, queryRecords } from '@/services/platform/database/records'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { ModifierGroup } from '@/types/modifier'

import { fetchItemLinks } from '@/services/domain/shared/item-links'
import { fetchIfChanged } from '@/services/domain/shared/list-sums'
import { amongIds, type CatalogScope, toCondition, toFilters } from '@/services/domain/shared/scope'
import { cacheGroups, cacheLinks, type ItemModifierLink, readLocalGroups, toGroup } from './local-groups'
import {
  forIdsInTurn,
  orCopies,
  preferFetched,
  readAll,
  requireUserId,
} from '@/services/domain/shared/backend-reads'
import { logFailure } from '@/utils/errors'
import { isEqualJson } from '@/utils/is-equal-json'

// Groups

async function fetchGroups(scope: CatalogScope) {
  const rows = await readAll(() =>
    supabase
      .from('pos_modifier_groups')
      .select('*, options:pos_modifier_options(*), links:pos_item_modifier_groups(count)')
      .match(toFilters(scope))
      .order('sort_order')
      .order('name'),
  )
  const groups = rows.map(({ options, links, ...row }) => ({
    ...toGroup(row, options),
    itemCount: links[0]?.count ?? 0,
  }))
  await cacheGroups(groups, toCondition(scope))
  return groups
}

/** With options; read from the backend also with `itemCount`. */
export const getModifierGroups = (
  includeInactive = false,
  locationId?: string | null,
): Promise<ModifierGroup[]> =>
  logFailure('Error fetching modifier groups:', async () => {
    const userId = await requireUserId()
    const scope = { userId, includeInactive, locationId: locationId || getCurrentLocationId() }
    const readCopies = () => readLocalGroups(toCondition(scope))
    return (await mayDeviceBeOnline()) ? orCopies(fetchGroups(scope), readCopies) : readCopies()
  })

// Groups of items

interface ItemGroup {
  item_id: string
  group?: ModifierGroup | null
}

async function fetchGroupsOfItems(itemIds: readonly string[], userId: string): Promise<ItemGroup[] | null> {
  try {
    const pages = await forIdsInTurn(itemIds, (some) =>
      readAll(() =>
        supabase
          .from('pos_item_modifier_groups')
          .select('*, group:pos_modifier_groups(*, options:pos_modifier_options(*))')
          .eq('user_id', userId)
          .in('item_id', some)
          .order('sort_order'),
      ),
    )
    const links = pages
      .flat()
      .map(({ group, ...link }) => ({ ...link, group: toGroup(group, group.options) }))
    const groups = new Map(links.map(({ group }) => [group.id, group]))
    await cacheGroups([...groups.values()], amongIds('id', [...groups.keys()]))
    await cacheLinks(links, amongIds('item_id', itemIds))
    return links
  } catch (error) {
    console.warn('Falling back to offline item modifier groups', error)
    return null
  }
}

async function readLocalGroupsOfItems(itemIds: readonly string[]): Promise<ItemGroup[]> {
  const ofItems = amongIds('item_id', itemIds)
  const links = await queryRecords<ItemModifierLink>(
    'pos_item_modifier_groups',
    ofItems.where,
    ofItems.values,
    'sort_order',
  )
  const groups = await readLocalGroups(
    amongIds(
      'id',
      links.map(({ group_id }) => group_id),
    ),
  )
  return links.map(({ item_id, group_id }) => ({ item_id, group: groups.find(({ id }) => id === group_id) }))
}

function groupsByItem(found: readonly ItemGroup[]): Map<string, ModifierGroup[]> {
  const groupsOf = new Map<string, ModifierGroup[]>()
  for (const { item_id, group } of found) {
    const groups = groupsOf.get(item_id) ?? []
    // A change that failed half-way leaves a group linked twice: its options would be charged twice.
    if (group?.is_active && !groups.some(({ id }) => id === group.id))
      groupsOf.set(item_id, [...groups, group])
  }
  return groupsOf
}

/** By item; one without active groups has no entry. Never throws. */
export async function getModifierGroupsForItems(
  itemIds: readonly string[],
): Promise<Map<string, ModifierGroup[]>> {
  try {
    const userId = itemIds.length > 0 ? await getCurrentUserId() : null
    if (!userId) return new Map()
    const readCopies = () => readLocalGroupsOfItems(itemIds)
    return groupsByItem(
      (await mayDeviceBeOnline())
        ? await preferFetched(fetchGroupsOfItems(itemIds, userId), readCopies)
        : await readCopies(),
    )
  } catch (error) {
    console.error('Error fetching modifier groups for items:', error)
    return new Map()
  }
}

/** Brings the copies up to date. Calls `onChanged` when the item's groups are no longer the `shown` ones. */
async function renewGroupsOfItem(itemId: string, shown: readonly ModifierGroup[], onChanged?: () => void) {
  const userId = (await mayDeviceBeOnline()) ? await getCurrentUserId() : null
  const fetched = userId && (await fetchGroupsOfItems([itemId], userId))
  if (fetched && !isEqualJson(groupsByItem(fetched).get(itemId) ?? [], shown)) onChanged?.()
}

/**
 * Answers from this device's copies, because a cashier waits, and renews them in the background. Only an item without
 * copies has to wait for the backend. Never throws.
 */
export async function getModifierGroupsForItem(
  itemId: string,
  onChanged?: () => void,
): Promise<ModifierGroup[]> {
  const copies = await readLocalGroupsOfItems([itemId]).catch((error) => {
    console.error('Error reading the copies of modifier groups:', error)
    return []
  })
  const areGone = copies.length > 0 && copies.every(({ group }) => group?.is_active === false)
  const shown = areGone ? [] : groupsByItem(copies).get(itemId)
  if (!shown) return (await getModifierGroupsForItems([itemId])).get(itemId) ?? []
  void renewGroupsOfItem(itemId, shown, onChanged).catch((error) =>
    console.warn('The modifier groups of an item could not be renewed:', error),
  )
  return shown
}

const renewCopies = (userId: string) =>
  fetchIfChanged({
    lists: ['pos_modifier_groups', 'pos_modifier_options'],
    fetch: async () => (await fetchGroups({ userId })).map(({ itemCount: _, ...group }) => group),
    readCopies: () => readLocalGroups(toCondition({ userId })),
  })

/**
 * The sale screen asks for the links first. So this is also where the device gets all that it needs to offer
 * the modifiers without a network.
 */
async function fetchLinks(userId: string): Promise<ItemModifierLink[]> {
  const [links] = await Promise.all([
    fetchItemLinks('pos_item_modifier_groups', { userId, includeInactive: true }),
    renewCopies(userId).catch((error) => console.warn('The modifier groups were not copied:', error)),
  ])
  return links
}

const idsOf = (links: readonly ItemModifierLink[]) => [...new Set(links.map(({ item_id }) => item_id))]

/** As the backend has them, however long that takes. */
export const fetchItemIdsWithModifiers = async (): Promise<string[]> =>
  idsOf(await fetchLinks(await requireUserId()))

const readLocalLinks = (userId: string) =>
  queryRecords<ItemModifierLink>('pos_item_modifier_groups', 'user_id = ?', [userId])

/** As this device has them. */
export const readItemIdsWithModifiers = async (userId: string): Promise<string[]> =>
  idsOf(await readLocalLinks(userId))

/** Throws when nobody knows: without its options, an item would be sold at a lower price. */
export async function getItemIdsWithModifiers(): Promise<string[]> {
  const userId = await getCurrentUserId()
  if (!userId) return []
  const readCopies = () => readLocalLinks(userId)
  return idsOf(
    (await mayDeviceBeOnline()) ? await preferFetched(fetchLinks(userId), readCopies) : await readCopies(),
  )
}
