import { withDescendants } from '@/services/domain/pos-service/category-tree'
import type { Category } from '@/types/catalog'

/** Null: of no department. */
export type DepartmentOfCategory = ReadonlyMap<string, string | null>

export interface CategoryLevels {
  topLevel: Category[]
  childrenOf: ReadonlyMap<string, Category[]>
  categoryIdToDept: DepartmentOfCategory
  /** For a category below the second level: the second-level category that shows its items. */
  shelfOf: ReadonlyMap<string, string>
}

/** Takes a tree as well as a flat list: `parent_id` alone tells where a category stands. */
export function levelsOf(categories: Category[]): CategoryLevels {
  const topLevel: Category[] = []
  const childrenOf = new Map<string, Category[]>()
  const categoryIdToDept = new Map<string, string | null>()
  for (const category of withDescendants(categories)) {
    const { id, parent_id, department_id } = category
    categoryIdToDept.set(id, department_id || null)
    if (!parent_id) topLevel.push(category)
    else if (childrenOf.has(parent_id)) childrenOf.get(parent_id)!.push(category)
    else childrenOf.set(parent_id, [category])
  }

  const shelfOf = new Map<string, string>()
  const shelve = (id: string, shelf: string) => {
    for (const child of childrenOf.get(id) ?? []) {
      shelfOf.set(child.id, shelf)
      shelve(child.id, shelf)
    }
  }
  for (const { id } of topLevel.flatMap((category) => childrenOf.get(category.id) ?? [])) shelve(id, id)
  return { topLevel, childrenOf, categoryIdToDept, shelfOf }
}

/** Somebody who works for one department sells only what belongs to it. */
export const ofDepartment = (categories: Category[], enforcedDepartmentId: string | null): Category[] =>
  enforcedDepartmentId
    ? categories.filter(({ department_id }) => department_id === enforcedDepartmentId)
    : categories
