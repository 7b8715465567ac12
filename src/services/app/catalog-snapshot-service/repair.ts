import type { CatalogItem, Category, Department, ItemVariation, Unit } from '@/types/catalog'

/** Ids of the mended rows. */
export interface CatalogRepairs {
  itemDepartments: string[]
  itemCategories: string[]
  itemUnits: string[]
  categoryDepartments: string[]
  categoryParents: string[]
  variationItems: string[]
  variationUnits: string[]
}

const isActive = ({ is_active }: { is_active: boolean }) => is_active !== false

/** An item without an active variation cannot be sold. */
export function excludeItemsMissingActiveVariations(all: CatalogItem[]) {
  const items: CatalogItem[] = []
  const excluded: Pick<CatalogItem, 'id' | 'name'>[] = []
  for (const item of all) {
    const variations = item.variations ?? []
    const active = variations.filter(isActive)
    if (isActive(item) && active.length === 0) excluded.push({ id: item.id, name: item.name })
    else items.push(active.length === variations.length ? item : { ...item, variations: active })
  }
  if (excluded.length > 0) {
    console.warn('[CatalogSnapshot] Excluded active item(s) missing active variations:', excluded)
  }
  return { items, excluded }
}

const without = <Row extends object>(row: Row, ...fields: string[]): Row =>
  Object.fromEntries(Object.entries(row).filter(([field]) => !fields.includes(field))) as Row

/** Takes away references to rows that are inactive or another owner's. */
export function normalizeRecoverableCatalogReferences(
  items: CatalogItem[],
  categories: Category[],
  departments: Department[],
  units: Unit[],
) {
  const repairs: CatalogRepairs = {
    itemDepartments: [],
    itemCategories: [],
    itemUnits: [],
    categoryDepartments: [],
    categoryParents: [],
    variationItems: [],
    variationUnits: [],
  }
  const idsOf = (rows: { id: string }[]) => new Set(rows.map(({ id }) => id))
  const [categoryIds, departmentIds, unitIds] = [idsOf(categories), idsOf(departments), idsOf(units)]
  const isDangling = (id: string | null | undefined, existingIds: Set<string>) =>
    Boolean(id) && !existingIds.has(id!)

  function repairCategory(category: Category): Category {
    let repaired = category
    if (isDangling(category.department_id, departmentIds)) {
      repairs.categoryDepartments.push(category.id)
      repaired = { ...without(repaired, 'department'), department_id: null }
    }
    if (isDangling(category.parent_id, categoryIds)) {
      repairs.categoryParents.push(category.id)
      repaired = { ...repaired, parent_id: null }
    }
    return repaired
  }

  function repairVariation(variation: ItemVariation, itemId: string): ItemVariation {
    let repaired = variation
    if (variation.item_id !== itemId) {
      repairs.variationItems.push(variation.id)
      repaired = { ...repaired, item_id: itemId }
    }
    if (isDangling(variation.unit_id, unitIds)) {
      repairs.variationUnits.push(variation.id)
      repaired = without(repaired, 'unit_id')
    }
    return repaired
  }

  function repairItem(item: CatalogItem): CatalogItem {
    let repaired = item
    if (isDangling(item.department_id, departmentIds)) {
      repairs.itemDepartments.push(item.id)
      repaired = without(repaired, 'department_id', 'department')
    }
    if (isDangling(item.category_id, categoryIds)) {
      repairs.itemCategories.push(item.id)
      repaired = without(repaired, 'category_id', 'category')
    }
    if (isDangling(item.unit_id, unitIds)) {
      repairs.itemUnits.push(item.id)
      repaired = without(repaired, 'unit_id')
    }
    const variations = item.variations?.map((variation) => repairVariation(variation, item.id))
    return variations?.some((variation, index) => variation !== item.variations?.[index])
      ? { ...repaired, variations }
      : repaired
  }

  const result = { categories: categories.map(repairCategory), items: items.map(repairItem), repairs }
  if (Object.values(repairs).some((ids) => ids.length > 0)) {
    console.warn('[CatalogSnapshot] Repaired dangling catalog references:', repairs)
  }
  return result
}
