import type { CatalogSnapshot } from '@/types/catalog-snapshot'

/** Returns the ids. Throws when one is missing or comes twice. */
function uniqueIds(label: string, rows: { id: string }[]): Set<string> {
  const ids = new Set<string>()
  for (const { id } of rows) {
    if (!id) throw new Error(`${label} contains a row without an ID`)
    if (ids.has(id)) throw new Error(`${label} contains duplicate ID ${id}`)
    ids.add(id)
  }
  return ids
}

/** Throws on the first rule that the snapshot breaks: a broken catalog must not replace a good one. */
export function validateCatalogSnapshot(snapshot: CatalogSnapshot) {
  const { userId, locationId, items, categories, departments, units, discounts } = snapshot
  if (!userId || !locationId) throw new Error('Catalog snapshot requires user and location scope')
  const itemIds = uniqueIds('Items', items)
  const categoryIds = uniqueIds('Categories', categories)
  const departmentIds = uniqueIds('Departments', departments)
  const unitIds = uniqueIds('Units', units)
  uniqueIds('Discounts', discounts)

  const variationIds = new Set<string>()
  for (const item of items) {
    const { id: itemId, variations = [] } = item
    const refuse = (fault: string) => new Error(`Item ${itemId} ${fault}`)
    if (item.location_id && item.location_id !== locationId) throw refuse('belongs to another location')
    if (item.is_active !== false && !variations.some(({ is_active }) => is_active !== false)) {
      throw refuse('is missing an active variation')
    }
    for (const { id, item_id, unit_id } of variations) {
      if (!id) throw refuse('has a variation without an ID')
      if (variationIds.has(id)) throw new Error(`Variations contains duplicate ID ${id}`)
      variationIds.add(id)
      if (item_id && item_id !== itemId) throw new Error(`Variation ${id} references the wrong item`)
      if (unit_id && !unitIds.has(unit_id)) throw new Error(`Variation ${id} references a missing unit`)
    }
    const { category_id, department_id, unit_id } = item
    if (category_id && !categoryIds.has(category_id)) throw refuse('references a missing category')
    if (department_id && !departmentIds.has(department_id)) throw refuse('references a missing department')
    if (unit_id && !unitIds.has(unit_id)) throw refuse('references a missing unit')
  }

  for (const { id, parent_id, department_id } of categories) {
    if (parent_id && !categoryIds.has(parent_id))
      throw new Error(`Category ${id} references a missing parent`)
    if (department_id && !departmentIds.has(department_id)) {
      throw new Error(`Category ${id} references a missing department`)
    }
  }
  return { itemCount: itemIds.size, variationCount: variationIds.size }
}
