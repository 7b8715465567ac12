import { useCallback, useMemo, useState } from 'react'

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
 * Which category and which of its subcategories the library shows. One category is always selected, if there is any.
 * If it is moved or deleted elsewhere, all categories stay as they are until the cashier leaves it: nothing may
 * change under a finger.
 */
export function useLibraryFilters(categories: Category[], enforcedDepartmentId: string | null) {
  const locationId = useLocationStore((state) => state.currentLocation?.id)
  const [selected, setSelected] = useState(NOTHING)
  useNewSale(() => setSelected(NOTHING))
  const latest = useMemo(() => levelsOf(categories), [categories])
  const [shown, setShown] = useState({ levels: latest, locationId })
  const goneId = shown.locationId === locationId ? findGone(latest, selected) : null
  if (!goneId && shown.levels !== latest) setShown({ levels: latest, locationId })
  const levels = goneId ? shown.levels : latest
  const { topLevel, childrenOf, shelfOf } = levels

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

  // A selection that is no longer offered, as to an operator of another department, does not come back.
  if (activeCategory !== selected.category || activeSubcategory !== selected.subcategory) {
    setSelected({ category: activeCategory, subcategory: activeSubcategory })
  }

  /** Begins with all items of the tab that has it, at whatever level. */
  const showCategory = useCallback(
    (id: string | null) => {
      const shelf = shelfOf.get(id ?? '') ?? id
      const hasIt = ({ id: top }: Category) => top === shelf || findId(childrenOf.get(top) ?? [], shelf)
      setSelected({ category: topLevel.find(hasIt)?.id ?? null, subcategory: null })
    },
    [topLevel, childrenOf, shelfOf],
  )

  return {
    activeCategory,
    /** Begins with all items of the category. */
    setActiveCategory: (id: string) => setSelected({ category: id, subcategory: null }),
    showCategory,
    activeSubcategory,
    setActiveSubcategory: (id: string | null) => setSelected({ category: activeCategory, subcategory: id }),
    safeCategories,
    subcategories,
    levels,
    /** The shown category's name, once that was moved or deleted elsewhere. */
    goneCategory: [...topLevel, ...subcategories].find(({ id }) => id === goneId)?.name,
  }
}
