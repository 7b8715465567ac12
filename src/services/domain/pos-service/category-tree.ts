import type { Category } from '@/types/catalog'

/** Each category below its parent; one whose parent is not in the list stands at the top. Keeps the order. */
export function buildCategoryHierarchy(categories: readonly Category[]): Category[] {
  const nodes = new Map(
    categories.map((category) => [category.id, { ...category, subcategories: [] as Category[] }]),
  )
  const roots: Category[] = []
  for (const node of nodes.values()) {
    const siblings = nodes.get(node.parent_id ?? '')?.subcategories ?? roots
    siblings.push(node)
  }
  return roots
}

/** A tree as a list, each category before its children. */
export const withDescendants = (tree: readonly Category[]): Category[] =>
  tree.flatMap((category) => [category, ...withDescendants(category.subcategories ?? [])])
