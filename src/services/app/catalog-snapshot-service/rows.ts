import type { PostgrestError } from '@supabase/supabase-js'

import { type CatalogTableName, catalogTables } from '@/services/platform/database/catalog-tables'
import { asSqlBoolean } from '@/services/platform/database/engine'
import { readAllPages } from '@/services/platform/paged-read'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import type { CatalogItem, Category, Department, Discount, ItemVariation, Unit } from '@/types/catalog'
import { forEachInSlices } from '@/utils/in-slices'
import { isEqualJson } from '@/utils/is-equal-json'

// Brings the backend's rows into the register's form. They are changed in place, since nobody else has them yet.

function withFlags<Row>(table: CatalogTableName) {
  const flags = Object.entries<boolean>(catalogTables[table].flags)
  return (row: object): Row => {
    const fields = row as Record<string, unknown>
    for (const [flag, missing] of flags) fields[flag] = asSqlBoolean(fields[flag], missing) === 1
    return row as Row
  }
}

function withNumbers<Row extends Pick<ItemVariation, 'price' | 'stock_quantity'>>(row: Row): Row {
  row.price = Number(row.price ?? 0)
  row.stock_quantity = Number(row.stock_quantity ?? 0)
  return row
}

const variationFlags = withFlags<ItemVariation>('pos_variations')
const itemFlags = withFlags<CatalogItem>('pos_items')
const toCategory = withFlags<Category>('pos_categories')
const toDepartment = withFlags<Department>('pos_departments')
const unitFlags = withFlags<Unit>('pos_units')
const discountFlags = withFlags<Discount>('pos_discounts')

function toItem(row: object): CatalogItem {
  const item = withNumbers(itemFlags(row))
  for (const variation of item.variations ?? []) {
    withNumbers(variationFlags(variation)).item_id ??= item.id
  }
  return item
}

function toDiscount(row: object): Discount {
  const discount = discountFlags(row)
  discount.amount = discount.amount == null ? null : Number(discount.amount)
  discount.displayValue = ''
  return discount
}

/**
 * Keeps the objects on the screens for items that have not changed, as most in a refresh: they are not drawn again, and
 * their search text is not made again.
 */
async function toItems(rows: object[], locationId: string): Promise<CatalogItem[]> {
  const shown = queryClient.getQueryData<CatalogItem[]>(
    queryKeys.items.list({ includeInactive: false, locationId }),
  )
  const shownById = new Map(shown?.map((item) => [item.id, item]))
  const items: CatalogItem[] = []
  await forEachInSlices(rows, (row) => {
    const item = toItem(row)
    const same = shownById.get(item.id)
    items.push(same && isEqualJson(same, item) ? same : item)
  })
  return items
}

// Reading

type Answer = Promise<{ data: object[] | null; error: PostgrestError | null }>

async function rowsOf(table: CatalogTableName, answer: Answer): Promise<object[]> {
  const { data, error } = await answer
  if (error) throw new Error(`Failed to fetch ${table}: ${error.message}`)
  return data ?? []
}

/** The active rows of one location, each table in display order. */
export async function fetchCatalogRows(userId: string, locationId: string) {
  const here = { location_id: locationId, is_active: true }
  const ownedHere = { ...here, user_id: userId }
  const [items, categories, departments, units, discounts] = await Promise.all([
    rowsOf(
      'pos_items',
      readAllPages(() =>
        supabase
          .from('pos_items')
          .select('*, variations:pos_variations(*)')
          .match({ ...here, 'variations.is_active': true })
          .order('name')
          // Otherwise a variation would change its place when it is sold.
          .order('created_at', { referencedTable: 'variations' })
          .order('id', { referencedTable: 'variations' }),
      ),
    ),
    rowsOf(
      'pos_categories',
      readAllPages(() => supabase.from('pos_categories').select('*').match(here).order('name')),
    ),
    rowsOf(
      'pos_departments',
      readAllPages(() => supabase.from('pos_departments').select('*').match(ownedHere).order('name')),
    ),
    rowsOf(
      'pos_units',
      readAllPages(() =>
        supabase.from('pos_units').select('*').eq('is_active', true).order('category').order('name'),
      ),
    ),
    rowsOf(
      'pos_discounts',
      readAllPages(() =>
        supabase.from('pos_discounts').select('*').match(ownedHere).order('created_at', { ascending: false }),
      ),
    ),
  ])
  return toCatalogRows({ items, categories, departments, units, discounts }, userId, locationId)
}

export type CatalogLists = Record<'items' | 'categories' | 'departments' | 'units' | 'discounts', object[]>

export async function toCatalogRows(
  { items, categories, departments, units, discounts }: CatalogLists,
  userId: string,
  locationId: string,
) {
  return {
    items: await toItems(items, locationId),
    categories: categories.map(toCategory),
    departments: departments.map(toDepartment),
    // The backend shows an account its own units and the shared ones.
    units: units
      .map(unitFlags)
      .filter((unit) => (unit.is_system ? !unit.user_id : unit.user_id === userId))
      .map((unit) => ({ ...unit, user_id: unit.user_id ?? userId })),
    discounts: discounts.map(toDiscount),
  }
}
