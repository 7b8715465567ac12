import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { getRecordById, queryRecords } from '@/services/platform/database/records'
import { isDeviceOnline, isOnline } from '@/services/platform/online'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, Category, ItemVariation } from '@/types/catalog'

import { readAll } from '@/services/domain/shared/backend-reads'
import { cacheRows, fromLocalRows } from '@/services/domain/shared/catalog-copies'
import { withTimeLimit } from '@/utils/time'

import { type BarcodeMatch, findMatches, storedFormsOf } from './barcodes'
import { attachRecipeMappingsToVariations, fetchAllLinks, fetchLinksOfItem } from './recipes'

export async function cacheItems(items: readonly { id: string }[], variations: readonly ItemVariation[]) {
  await cacheRows('pos_items', items)
  await cacheRows(
    'pos_variations',
    variations.map((variation) => ({ ...variation, cost_price: variation.cost_price ?? 0 })),
  )
}

/** Changes the items in place: copying ten thousand takes longer than reading them. */
function addVariations(items: readonly object[], variations: readonly ItemVariation[]): CatalogItem[] {
  const found = items as CatalogItem[]
  const variationsOf = new Map(found.map(({ id }) => [id, [] as ItemVariation[]]))
  for (const variation of variations) variationsOf.get(variation.item_id)?.push(variation)
  for (const item of found) item.variations = variationsOf.get(item.id)
  return found
}

// Lists

interface ItemFilter {
  categoryId?: string | null
  includeInactive: boolean
  locationId: string | null
}

async function fetchItems({ categoryId, includeInactive, locationId }: ItemFilter): Promise<CatalogItem[]> {
  const links = fetchAllLinks()
  const { data, error } = await readAllPages(() => {
    let query = supabase.from('pos_items').select('*, pos_variations(*)')
    if (locationId) query = query.eq('location_id', locationId)
    if (categoryId) query = query.eq('category_id', categoryId)
    if (!includeInactive) query = query.eq('is_active', true)
    return query.order('name')
  })
  if (error) {
    console.error('Error fetching items with variations from Supabase:', error)
    return []
  }
  if (data.length === 0) {
    console.log('Online items returned empty; checking local cache before returning empty')
    return []
  }
  const items = data.map(({ pos_variations: _, ...item }) => item)
  const variations = data
    .flatMap((item) => item.pos_variations as ItemVariation[])
    .filter(({ is_active }) => includeInactive || is_active)
  await cacheItems(items, variations)
  return addVariations(items, await attachRecipeMappingsToVariations(variations, links))
}

async function readLocalItems(filter: ItemFilter): Promise<CatalogItem[]> {
  const { categoryId, includeInactive, locationId } = filter
  const conditions = [
    ...(categoryId ? ['category_id = ?'] : []),
    ...(includeInactive ? [] : ['is_active = 1']),
    ...(locationId ? ['location_id = ?'] : []),
  ]
  const values = [categoryId, locationId].filter(Boolean)
  const rows = await queryRecords('pos_items', conditions.join(' AND '), values, 'name ASC')
  if (rows.length === 0) console.log('No items found in local database')
  const items = fromLocalRows<CatalogItem>('pos_items', rows)
  return addVariations(items, await readLocalVariations(items, includeInactive))
}

async function readLocalVariations(
  items: readonly { id: string }[],
  includeInactive = false,
): Promise<ItemVariation[]> {
  const rows = await queryRecords(
    'pos_variations',
    `item_id IN (SELECT value FROM json_each(?)) ${includeInactive ? '' : 'AND is_active IS NOT 0'}`,
    [JSON.stringify(items.map(({ id }) => id))],
  )
  return fromLocalRows('pos_variations', rows)
}

/** By name, each with its variations. Never throws. */
export async function getItems(
  categoryId?: string | null,
  includeInactive = false,
  locationId?: string | null,
): Promise<CatalogItem[]> {
  try {
    const filter = { categoryId, includeInactive, locationId: locationId || getCurrentLocationId() }
    const online = await isOnline()
    const items = online ? await fetchItems(filter) : []
    if (items.length > 0) return items
    console.log(
      online ? 'Falling back to local items database' : 'Offline mode: fetching items from local database',
    )
    return await readLocalItems(filter)
  } catch (error) {
    console.error('Error in getItems:', error)
    return []
  }
}

/** Asks the backend alone: a copy on this device may be of an item that was deleted for good. */
export async function listDeactivatedItems(locationId?: string | null): Promise<CatalogItem[]> {
  const here = locationId || getCurrentLocationId()
  const items = await readAll(() =>
    supabase
      .from('pos_items')
      .select('*, variations:pos_variations(*)')
      .match({ is_active: false, 'variations.is_active': true, ...(here && { location_id: here }) })
      .order('name'),
  )
  return items.map((item) => ({ ...item, variations: item.variations as ItemVariation[] }))
}

// One item

async function fetchItem(id: string): Promise<CatalogItem | null> {
  const links = fetchLinksOfItem(id)
  const { data, error } = await supabase
    .from('pos_items')
    .select('*, category:pos_categories(id, name, icon_name), variations:pos_variations(*)')
    .eq('id', id)
    .eq('variations.is_active', true)
    .single()
  if (error) {
    console.error('Error fetching item from Supabase:', error)
    return null
  }
  const { variations, ...item } = data
  await cacheItems([item], variations as ItemVariation[])
  return { ...item, variations: await attachRecipeMappingsToVariations(variations as ItemVariation[], links) }
}

/** From this device alone. */
export async function findLocalItem(id: string): Promise<CatalogItem | null> {
  const row = await getRecordById('pos_items', id)
  const [item] = fromLocalRows<CatalogItem>('pos_items', row ? [row] : [])
  if (!item) {
    console.log(`No item with ID ${id} found in local database`)
    return null
  }
  const category = item.category_id ? await getRecordById<Category>('pos_categories', item.category_id) : null
  return {
    ...item,
    category: category && { id: category.id, name: category.name, icon_name: category.icon_name },
    variations: await readLocalVariations([item]),
  }
}

export async function getItemById(id: string): Promise<CatalogItem | null> {
  const online = await isDeviceOnline()
  const item = online ? await fetchItem(id) : null
  if (item) return item
  console.log(
    online ? 'Falling back to local item database' : 'Offline mode: fetching item from local database',
  )
  return findLocalItem(id)
}

// By barcode

/** After this time the copy on this device answers: a customer is waiting. */
const BARCODE_READ_MS = 4000

/** Deactivated items keep active variations: only the item tells whether they are still sold. */
async function fetchByBarcode(barcode: string, locationId: string | null): Promise<CatalogItem[]> {
  const forms = storedFormsOf(barcode)
  const here = locationId ? { location_id: locationId } : {}
  const [ofVariations, own] = await Promise.all([
    supabase
      .from('pos_variations')
      .select('item:pos_items!inner(id)')
      .in('barcode', forms)
      .match({ is_active: true, 'item.is_active': true })
      .match(locationId ? { 'item.location_id': locationId } : {})
      .throwOnError(),
    supabase
      .from('pos_items')
      .select('id')
      .in('barcode', forms)
      .match({ is_active: true, ...here })
      .throwOnError(),
  ])
  const ids = new Set([...ofVariations.data.map(({ item }) => item.id), ...own.data.map(({ id }) => id)])
  const items = await Promise.all([...ids].map(getItemById))
  return items.filter((item) => item !== null)
}

async function findLocalByBarcode(barcode: string, locationId: string | null): Promise<CatalogItem[]> {
  const rows = await queryRecords<CatalogItem>(
    'pos_items',
    `is_active = 1 AND location_id IS ifnull(?, location_id) AND (barcode IN (?, ?)
       OR id IN (SELECT item_id FROM pos_variations WHERE barcode IN (?, ?) AND is_active IS NOT 0))`,
    [locationId, ...storedFormsOf(barcode), ...storedFormsOf(barcode)],
  )
  const items = await Promise.all(rows.map(({ id }) => findLocalItem(id)))
  return items.filter((item) => item !== null)
}

/** All that the code names at the current location. Never throws. */
export async function findItemsByBarcode(barcode: string): Promise<BarcodeMatch[]> {
  if (!barcode) return []
  const locationId = getCurrentLocationId()
  try {
    if (await isDeviceOnline()) {
      const found = await withTimeLimit(fetchByBarcode(barcode, locationId), BARCODE_READ_MS, () => {
        throw new Error('No answer in time')
      })
      return findMatches(found, barcode)
    }
  } catch (error) {
    console.error('Error searching by barcode:', error)
  }
  return findMatches(await findLocalByBarcode(barcode, locationId), barcode)
}

const onlyOne = <Found>(found: Found[]): Found | undefined => (found.length === 1 ? found[0] : undefined)

/** What the code names, if it is one thing. A variation goes before an item's own code. Never throws. */
export async function findItemByBarcode(barcode: string): Promise<BarcodeMatch | typeof noMatch> {
  const matches = await findItemsByBarcode(barcode)
  const ofVariation = onlyOne(matches.filter(({ matchedVariation }) => matchedVariation))
  return ofVariation ?? onlyOne(matches.filter(({ matchedVariation }) => !matchedVariation)) ?? noMatch
}

const noMatch = { item: null, matchedVariation: null }
