import { useMemo, useState } from 'react'

import { useLocationStore } from '@/store/useLocationStore'
import type { Category } from '@/types/catalog'

import { useNewSale } from '../useNewSale'
import { type CategoryLevels, levelsOf, ofDepartment } from './category-filters'

interface Selection {
  category: string | null
  subcategory: string | null
}

const NOTHING: Selection = { category: null, subcategory: null }

const findId = (categories: Category[], id: string | null) =>
  categories.find((category) => category.id === id)

function findGone({ topLevel, childrenOf }: CategoryLevels, { category, subcategory }: Selection) {
  if (category && !findId(topLevel, category)) return subcategory ?? category
  return subcategory && !findId(childrenOf.get(category ?? '') ?? [], subcategory) ? subcategory : null
}

/**
 * Which category and which of its subcategories the library shows. One category is always selected, if there is any. One
 * that is moved or deleted elsewhere stays, and all others with it, until the cashier leaves it: what a finger is about
 * to touch must not become something else.
 */
export function useLibraryFilters(categories: Category[], enforcedDepartmentId: string | null) {
  const locationId = useLocationStore((state) => state.currentLocation?.id)
  const [selected, setSelected] = useState(NOTHING)
  useNewSale(() => setSelected(NOTHING))
  const latest = useMemo(() => levelsOf(categories), [categories])
  const [held, setHeld] = useState({ levels: latest, locationId })
  const goneId = held.locationId === locationId ? findGone(latest, selected) : null
  if (!goneId && held.levels !== latest) setHeld({ levels: latest, locationId })
  const levels = goneId ? held.levels : latest
  const { topLevel, childrenOf } = levels

  const safeCategories = useMemo(
    () => ofDepartment(topLevel, enforcedDepartmentId),
    [topLevel, enforcedDepartmentId],
  )
  const activeCategory = (findId(safeCategories, selected.category) ?? safeCategories[0])?.id ?? null

  const subcategories = useMemo(
    () => ofDepartment(childrenOf.get(activeCategory ?? '') ?? [], enforcedDepartmentId),
    [childrenOf, activeCategory, enforcedDepartmentId],
  )
  const activeSubcategory = findId(subcategories, selected.subcategory)?.id ?? null

  // What has given way, as to an operator of another department, does not come back by itself.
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
    levels,
    /** The name of the shown one, when it is no longer where it was. */
    goneCategory: [...topLevel, ...subcategories].find(({ id }) => id === goneId)?.name,
  }
}
