import { useState } from 'react'

import { useCategories } from '@/hooks/queries/useCategories'
import { withDescendants } from '@/services/domain/pos-service/category-tree'
import type { Category } from '@/types/catalog'

import type { ItemFormKind } from './item-form'

/** The categories that the form offers, those made from inside it last. */
export function useCategoryOptions({ isCreating, isRoute }: ItemFormKind, passed: Category[] = []) {
  // An item may sit in a category that is no longer active.
  const isWholeTree = !isCreating && !isRoute
  const active = useCategories()
  const all = useCategories({ includeInactive: true, enabled: isWholeTree && passed.length === 0 })
  const [made, setMade] = useState<Category[]>([])

  const tree = [passed, isWholeTree ? all.data : undefined, active.data].find((list) => list?.length)
  const stored = withDescendants(tree ?? [])
  if (!isWholeTree) stored.sort((one, other) => one.name.localeCompare(other.name))
  return {
    query: active,
    options: [...stored, ...made.filter(({ id }) => !stored.some((other) => other.id === id))],
    add: (category: Category) => setMade((previous) => [...previous, category]),
  }
}
