import { getRecordById, queryRecords } from '@/services/platform/database/records'
import { isDeviceOnline, isOnline } from '@/services/platform/online'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, Category, ItemVariation } from '@/types/catalog'

import { cacheRows, findLocationScope, fromLocalRows } from '@/services/domain/shared/copies'
import { storedFormsOf } from './barcodes'
import { attachRecipeMappingsToVariations } from './recipes'

async function cacheItems(items: readonly { id: string }[], variations: readonly ItemVariation[]) {
  await cacheRows('pos_items', items)
  await cacheRows(
    'pos_variations',
    variations.map((variation) => ({ ...variation, cost_price: variation.cost_price ?? 0 })),
  )
}

/** Completes the given items themselves: copying ten thousand takes longer than reading them. */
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
  return addVariations(items, await attachRecipeMappingsToVariations(variations))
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
    const filter = { categoryId, includeInactive, locationId: findLocationScope(locationId) }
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

// One item

async function fetchItem(id: string): Promise<CatalogItem | null> {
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
  return { ...item, variations: await attachRecipeMappingsToVariations(variations as ItemVariation[]) }
}

/** As this device holds it. */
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

interface BarcodeMatch {
  item: CatalogItem | null
  /** Null when the code is the item's own. */
  matchedVariation: ItemVariation | null
}

const noMatch: BarcodeMatch = { item: null, matchedVariation: null }

/** Asked for one row, the backend answers this when it finds several. */
const isSeveral = (error: { code: string }) => error.code === 'PGRST116'

/** Deactivated items keep active variations: only the item tells whether they are still sold. */
async function fetchByBarcode(barcode: string, locationId: string | null): Promise<BarcodeMatch> {
  let variations = supabase
    .from('pos_variations')
    .select('*, item:pos_items!inner(*, category:pos_categories(id, name))')
    .in('barcode', storedFormsOf(barcode))
    .match({ is_active: true, 'item.is_active': true })
  if (locationId) variations = variations.eq('item.location_id', locationId)
  const ofVariation = await variations.maybeSingle()
  if (ofVariation.error) {
    console.error('Error searching variations by barcode:', ofVariation.error)
    if (!isSeveral(ofVariation.error)) throw ofVariation.error
  }
  if (ofVariation.data) {
    console.log('Barcode matched variation:', ofVariation.data.id)
    return {
      item: await getItemById(ofVariation.data.item_id),
      matchedVariation: ofVariation.data as ItemVariation,
    }
  }

  let items = supabase
    .from('pos_items')
    .select('*, category:pos_categories(id, name), variations:pos_variations(*)')
    .in('barcode', storedFormsOf(barcode))
    .eq('is_active', true)
  if (locationId) items = items.eq('location_id', locationId)
  const { data, error } = await items.maybeSingle()
  if (error) {
    console.error('Error searching items by barcode:', error)
    if (!isSeveral(error)) throw error
  }
  if (data) console.log('Barcode matched item:', data.id)
  else console.log('Barcode not found:', barcode)
  return { item: data as CatalogItem | null, matchedVariation: null }
}

async function findLocalByBarcode(barcode: string, locationId: string | null): Promise<BarcodeMatch> {
  const isSoldHere = 'is_active = 1 AND location_id IS ifnull(?, location_id)'
  const values = [...storedFormsOf(barcode), locationId]
  const variations = await queryRecords<ItemVariation>(
    'pos_variations',
    `barcode IN (?, ?) AND is_active IS NOT 0 AND item_id IN (SELECT id FROM pos_items WHERE ${isSoldHere})`,
    values,
  )
  if (variations[0] && variations.length === 1) {
    const { id, item_id } = variations[0]
    const item = await findLocalItem(item_id)
    return { item, matchedVariation: item?.variations?.find((variation) => variation.id === id) ?? null }
  }
  const items = await queryRecords<CatalogItem>('pos_items', `barcode IN (?, ?) AND ${isSoldHere}`, values)
  const item = items[0] && items.length === 1 ? await findLocalItem(items[0].id) : null
  return { item, matchedVariation: null }
}

/** What the code names at the current location, if it is one thing. Never throws. */
export async function findItemByBarcode(barcode: string): Promise<BarcodeMatch> {
  if (!barcode) return noMatch
  const locationId = findLocationScope()
  try {
    if (await isDeviceOnline()) return await fetchByBarcode(barcode, locationId)
  } catch (error) {
    console.error('Error in findItemByBarcode:', error)
  }
  return findLocalByBarcode(barcode, locationId)
}
