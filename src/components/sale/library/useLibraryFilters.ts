import { useMemo, useState } from 'react'

import type { Category } from '@/types/catalog'

import { useNewSale } from '../useNewSale'
import { levelsOf, ofDepartment } from './category-filters'

const hasId = (categories: Category[], id: string | null) => categories.some((category) => category.id === id)

/**
 * Which category and which of its subcategories the library shows. One category is always selected, if there is any:
 * one that is gone gives way to the first.
 */
export function useLibraryFilters(categories: Category[], enforcedDepartmentId: string | null) {
  const [selected, setSelected] = useState<{ category: string | null; subcategory: string | null }>({
    category: null,
    subcategory: null,
  })
  useNewSale(() => setSelected({ category: null, subcategory: null }))
  const { topLevel, childrenOf, categoryIdToDept } = useMemo(() => levelsOf(categories), [categories])

  const safeCategories = useMemo(
    () => ofDepartment(topLevel, enforcedDepartmentId),
    [topLevel, enforcedDepartmentId],
  )
  const isCategoryListed = hasId(safeCategories, selected.category)
  const activeCategory = isCategoryListed ? selected.category : (safeCategories[0]?.id ?? null)

  const subcategories = useMemo(
    () => ofDepartment(childrenOf.get(activeCategory ?? '') ?? [], enforcedDepartmentId),
    [childrenOf, activeCategory, enforcedDepartmentId],
  )
  const activeSubcategory = hasId(subcategories, selected.subcategory) ? selected.subcategory : null

  // What has given way does not come back by itself.
  if (activeCategory !== selected.category || activeSubcategory !== selected.subcategory) {
    setSelected({ category: activeCategory, subcategory: activeSubcategory })
  }

  return {
    activeCategory,
    /** Begins with all items of the category. */
    setActiveCategory: (id: string) => setSelected({ category: id, subcategory: null }),
    activeSubcategory,
    setActiveSubcategory: (id: string | null) => setSelected({ category: activeCategory, subcategory: id }),
    safeCategories,
    subcategories,
    categoryIdToDept,
  }
}
