import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { type CatalogScope, countCopies, toCondition, toFilters } from '@/services/domain/shared/scope'
import { queryRecords } from '@/services/platform/database/records'
import { isDeviceOnline, isOnline } from '@/services/platform/online'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, Category, ItemVariation } from '@/types/catalog'

import { cacheRows, dataOf, fromLocalRows } from '@/services/domain/shared/catalog-copies'
import { buildCategoryHierarchy } from './category-tree'

export interface CategoryWithCounts extends Category {
  itemCount: number
  subcategoryCount: number
}

export interface CategoryDetails {
  category: Category | null
  subcategories: CategoryWithCounts[]
  items: CatalogItem[]
}

// Lists

async function fetchCategories(scope: CatalogScope, failure: string): Promise<Category[]> {
  const { data, error } = await readAllPages(() =>
    supabase.from('pos_categories').select('*').match(toFilters(scope)).order('name'),
  )
  if (error) {
    console.error(failure, error)
    return []
  }
  if (data.length === 0) {
    console.log('Online categories returned empty; checking local cache before returning empty')
  }
  await cacheRows('pos_categories', data)
  return data
}

async function readLocalCategories(scope: CatalogScope): Promise<Category[]> {
  const { where, values } = toCondition(scope)
  const rows = await queryRecords('pos_categories', where, values, 'name ASC')
  if (rows.length === 0) console.log('No categories found in local database')
  return fromLocalRows<Category>('pos_categories', rows)
}

/** As a tree, by name. Never throws. */
export async function getCategories(
  includeInactive = false,
  locationId?: string | null,
): Promise<Category[]> {
  try {
    const scope = { includeInactive, locationId: locationId || getCurrentLocationId() }
    const online = await isOnline()
    const fetched = online ? await fetchCategories(scope, 'Error fetching categories from Supabase:') : []
    if (fetched.length > 0) return buildCategoryHierarchy(fetched)
    console.log(
      online
        ? 'Falling back to local categories database'
        : 'Offline mode: fetching categories from local database',
    )
    return buildCategoryHierarchy(await readLocalCategories(scope))
  } catch (error) {
    console.error('Error in getCategories:', error)
    return []
  }
}

type Counts = ReadonlyMap<string | null, number>

async function fetchItemCounts(scope: CatalogScope): Promise<Counts> {
  const { data, error } = await readAllPages(() =>
    supabase.from('pos_categories').select('id, items:pos_items(count)').match(toFilters(scope, 'items')),
  )
  if (!error) return new Map(data.map(({ id, items }) => [id, items[0]?.count ?? 0]))
  console.error('Supabase active item fetch error:', error)
  return countCopies('pos_items', 'category_id', scope)
}

function withCounts(categories: readonly Category[], itemCounts: Counts): CategoryWithCounts[] {
  const subcategoryCounts = new Map<string, number>()
  for (const { parent_id } of categories) {
    if (parent_id) subcategoryCounts.set(parent_id, (subcategoryCounts.get(parent_id) ?? 0) + 1)
  }
  return categories
    .map((category) => ({
      ...category,
      itemCount: itemCounts.get(category.id) ?? 0,
      subcategoryCount: subcategoryCounts.get(category.id) ?? 0,
      subcategories: [],
    }))
    .sort((one, other) => one.name.localeCompare(other.name))
}

/** A flat list by name. An item counts for its own category alone. Never throws. */
export async function getCategoriesWithCounts(
  includeInactive = false,
  locationId?: string | null,
): Promise<CategoryWithCounts[]> {
  try {
    const scope = { includeInactive, locationId: locationId || getCurrentLocationId() }
    if (await isOnline()) {
      const [categories, itemCounts] = await Promise.all([
        fetchCategories(scope, 'Supabase category fetch error:'),
        fetchItemCounts(scope),
      ])
      if (categories.length > 0) return withCounts(categories, itemCounts)
    }
    return withCounts(await readLocalCategories(scope), await countCopies('pos_items', 'category_id', scope))
  } catch (error) {
    console.error('Local DB fetch error:', error)
    return []
  }
}

// One category

export const getCategoryById = async (id: string): Promise<Category> =>
  dataOf(
    await supabase.from('pos_categories').select('*').eq('id', id).single(),
    'Error fetching category:',
    'Failed to fetch category',
  )

/** Null when its contents could not be read: a full category must not look empty. */
async function fetchCategoryDetails(id: string): Promise<CategoryDetails | null> {
  const [category, subcategories, items] = await Promise.all([
    supabase.from('pos_categories').select('*').eq('id', id).maybeSingle(),
    readAllPages(() =>
      supabase
        .from('pos_categories')
        .select('*, subcategory_count:pos_categories(count), item_count:pos_items(count)')
        .eq('parent_id', id)
        .eq('is_active', true)
        .order('name'),
    ),
    readAllPages(() =>
      supabase
        .from('pos_items')
        .select('*, variations:pos_variations(*)')
        .eq('category_id', id)
        .eq('is_active', true)
        .eq('variations.is_active', true)
        .order('name'),
    ),
  ])
  if (category.error) console.error('Error fetching category:', category.error)
  if (subcategories.error) console.error('Error fetching subcategories:', subcategories.error)
  if (items.error) console.error('Error fetching items:', items.error)
  if (!subcategories.data || !items.data) return null
  return {
    category: category.data,
    subcategories: subcategories.data.map(({ subcategory_count, item_count, ...subcategory }) => ({
      ...subcategory,
      subcategoryCount: subcategory_count[0]?.count ?? 0,
      itemCount: item_count[0]?.count ?? 0,
      subcategories: [],
    })),
    items: items.data.map((item) => ({ ...item, variations: item.variations as ItemVariation[] })),
  }
}

async function readLocalCategoryDetails(id: string): Promise<CategoryDetails> {
  const find = async <Found>(table: 'pos_categories' | 'pos_items', where: string) =>
    fromLocalRows<Found>(table, await queryRecords(table, where, [id], 'name'))
  const [category] = await find<Category>('pos_categories', 'id = ?')
  const subcategories = await find<Category>('pos_categories', 'parent_id = ? AND is_active = 1')
  const items = await find<CatalogItem>('pos_items', 'category_id = ? AND is_active = 1')
  return {
    category: category ?? null,
    subcategories: subcategories.map((subcategory) => ({
      ...subcategory,
      subcategoryCount: 0,
      itemCount: 0,
      subcategories: [],
    })),
    items: items.map((item) => ({ ...item, variations: [] })),
  }
}

/** With its active subcategories and items. Never throws: `category` is null when nothing could be read. */
export async function getCategoryDetails(id: string): Promise<CategoryDetails> {
  console.log(`Fetching details for category: ${id}`)
  try {
    const online = await isDeviceOnline()
    const details = online ? await fetchCategoryDetails(id) : null
    if (details?.category) return details
    console.log(
      online
        ? 'Falling back to local db for category details'
        : 'Offline mode: fetching category details from local db',
    )
    return await readLocalCategoryDetails(id)
  } catch (error) {
    console.error('Error in getCategoryDetails:', error)
    return { category: null, subcategories: [], items: [] }
  }
}
