import { useEffect, useMemo, useState, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'

import { Notice } from '@/components/ui/Notice'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { usePreloadedCategories, usePreloadedDepartments } from '@/hooks/queries/usePreloadedCatalog'
import { useUserProfile } from '@/store/useAppStore'
import { useEffectiveTeamMember } from '@/store/useTeamStore'
import { isEqualJson } from '@/utils/is-equal-json'

import { useReportOnce } from '../useReportOnce'
import { CartButton } from './CartButton'
import type { ViewMode } from './CatalogItemRow'
import { CategoryTabContent } from './CategoryTabContent'
import type { ItemFilter } from './item-index'
import { LibraryFilterTabs } from './LibraryFilterTabs'
import { useCatalogEdits } from './library-refresh'
import { SubcategoryStrip } from './SubcategoryStrip'
import { useLibraryFilters } from './useLibraryFilters'

interface LibraryTabProps {
  searchQuery?: string
  viewMode?: ViewMode
  /** Where there is no room for it above. */
  mobileSearchBar?: ReactNode
  onCheckoutPress: () => void
  /** Called once, when the first items are on the screen. */
  onReady?: () => void
}

/** Where the cashier finds what a customer wants. */
export function LibraryTab({
  searchQuery = '',
  viewMode = 'grid',
  mobileSearchBar,
  onCheckoutPress,
  onReady,
}: LibraryTabProps) {
  const { isTablet } = usePosLayout()
  const isRestaurant = useUserProfile()?.business_type?.toLowerCase() === 'restaurant'
  const ownDepartmentId = useEffectiveTeamMember()?.department_id ?? null
  const categories = usePreloadedCategories()
  const departments = usePreloadedDepartments()
  // The members of a deleted department still have it, and would find nothing to sell.
  const isDepartmentGone = departments.isSuccess && !departments.data.some(({ id }) => id === ownDepartmentId)
  const enforcedDepartmentId = isDepartmentGone ? null : ownDepartmentId
  const filters = useLibraryFilters(categories.data, enforcedDepartmentId)
  const { activeCategory, activeSubcategory, subcategories } = filters
  useCatalogEdits()
  useReportOnce(!categories.isLoading && !(isRestaurant && departments.isLoading), () =>
    afterDrawing(() => {
      console.log('[LibraryTab] Startup render ready')
      onReady?.()
    }),
  )

  const filter = useMemo(
    (): ItemFilter => ({
      searchQuery,
      categoryId: activeCategory,
      subcategoryId: activeSubcategory,
      subcategoryIds: subcategories.map(({ id }) => id),
    }),
    [searchQuery, activeCategory, activeSubcategory, subcategories],
  )
  const shownFilter = useShownFilter(filter)

  return (
    <View style={styles.library}>
      {mobileSearchBar ? <View style={styles.search}>{mobileSearchBar}</View> : null}
      {/* Hidden, not gone: a shop may have hundreds of categories to draw again. */}
      <View style={shownFilter.searchQuery !== '' && styles.hidden}>
        <LibraryFilterTabs
          categories={filters.safeCategories}
          activeCategory={activeCategory}
          onCategoryPress={filters.setActiveCategory}
        />
        <SubcategoryStrip
          subcategories={subcategories}
          activeSubcategory={activeSubcategory}
          setActiveSubcategory={filters.setActiveSubcategory}
        />
      </View>
      <View style={styles.items}>
        <CategoryTabContent
          filter={shownFilter}
          levels={filters.levels}
          enforcedDepartmentId={enforcedDepartmentId}
          viewMode={viewMode}
          onFirstItem={filters.showCategory}
        />
        {!isTablet && <CartButton onPress={onCheckoutPress} />}
      </View>
      {/* Below the items: none of them may move beneath a finger. */}
      {filters.goneCategory && !shownFilter.searchQuery && (
        <View style={styles.notice}>
          <Notice
            tone="warning"
            text={`"${filters.goneCategory}" has been moved or deleted. Choose another category to leave it.`}
          />
        </View>
      )}
    </View>
  )
}

/** A scanner types faster than this and people slower: a scanned code does not search the library. */
const TYPING_PAUSE_MS = 30

/**
 * The touch itself shows first, and the items follow. A quick second touch skips the first one's items. Not
 * `useDeferredValue`: the list of items breaks when React interrupts its drawing.
 */
function useShownFilter(filter: ItemFilter): ItemFilter {
  const [shown, setShown] = useState(filter)
  useEffect(() => {
    const show = () => setShown((previous) => (isEqualJson(previous, filter) ? previous : filter))
    const timer = setTimeout(show, filter.searchQuery ? TYPING_PAUSE_MS : 0)
    return () => clearTimeout(timer)
  }, [filter])
  return shown
}

/** The second frame comes when the first has been drawn. */
const afterDrawing = (task: () => void) => requestAnimationFrame(() => requestAnimationFrame(task))

const styles = StyleSheet.create({
  library: { flex: 1 },
  search: { paddingHorizontal: 12, paddingBottom: 8 },
  hidden: { display: 'none' },
  items: { flex: 1 },
  notice: { padding: 8 },
})
