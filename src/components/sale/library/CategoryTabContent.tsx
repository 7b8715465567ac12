import { FlashList, type FlashListRef } from '@shopify/flash-list'
import { memo, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { StyleSheet, View } from 'react-native'

import { EmptyState } from '@/components/ui/EmptyState'
import { SPACE } from '@/constants/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOSCart } from '@/hooks/usePOSCart'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { usePreloadedItems } from '@/hooks/queries/usePreloadedCatalog'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import type { CatalogItem } from '@/types/catalog'

import { useSaleLayout } from '../useSaleLayout'
import { CatalogItemRow, type ViewMode } from './CatalogItemRow'
import type { DepartmentOfCategory } from './category-filters'
import { indexItems, listItems, prepareSearch, type ItemFilter, type ItemIndex } from './item-index'
import { refreshLibrary } from './library-refresh'
import { useItemTap } from './useItemTap'

interface CategoryTabContentProps {
  filter: ItemFilter
  categoryIdToDept: DepartmentOfCategory
  enforcedDepartmentId: string | null
  viewMode: ViewMode
}

/** The items to tap, which is how a sale is built. */
export const CategoryTabContent = memo(function CategoryTabContent({
  filter,
  categoryIdToDept,
  enforcedDepartmentId,
  viewMode,
}: CategoryTabContentProps) {
  const { isTablet, gridColumns } = useSaleLayout()
  const formatPrice = useCurrencyFormatter()
  const allowOutOfStockSales = useCheckoutSettingsStore((settings) => settings.allowOutOfStockSales)
  const { data, isLoading } = usePreloadedItems()
  const { tapItem, picker } = useItemTap()

  const index = useMemo(
    () => indexItems(data, categoryIdToDept, enforcedDepartmentId),
    [data, categoryIdToDept, enforcedDepartmentId],
  )
  usePreparedSearch(index)
  const items = useMemo(() => listItems(index, filter), [index, filter])

  const list = useRef<FlashListRef<CatalogItem>>(null)
  const { searchQuery, categoryId, subcategoryId } = filter
  useLayoutEffect(() => {
    list.current?.scrollToOffset({ offset: 0, animated: false })
  }, [searchQuery, categoryId, subcategoryId])

  const isGrid = viewMode === 'grid'
  const columns = isGrid ? gridColumns : 1
  const isEmpty = !isLoading && items.length === 0
  return (
    <>
      {isEmpty ? (
        <EmptyState iconName="cube-outline" {...emptyTexts(filter)} />
      ) : (
        <FlashList
          key={columns}
          ref={list}
          data={items}
          keyExtractor={idOf}
          numColumns={columns}
          renderItem={({ item }) => (
            <CatalogItemRow
              item={item}
              viewMode={viewMode}
              isTablet={isTablet}
              allowOutOfStockSales={allowOutOfStockSales}
              formatPrice={formatPrice}
              onPress={tapItem}
            />
          )}
          maintainVisibleContentPosition={{ disabled: true }}
          keyboardShouldPersistTaps="handled"
          refreshing={false}
          onRefresh={refreshLibrary}
          contentContainerStyle={isGrid && styles.grid}
          ListFooterComponent={RoomForCart}
        />
      )}
      {picker}
    </>
  )
})

/** A part of its own: the first line of a cart need not draw the list again. */
function RoomForCart() {
  const { isTablet } = usePosLayout()
  const hasLines = usePOSCart((cart) => cart.items.length > 0)
  return <View style={{ height: !hasLines ? SPACE.lg : isTablet ? 110 : 76 }} />
}

const idOf = ({ id }: CatalogItem) => id

const PREPARED_AT_ONCE = 500

/** The first search over a big catalog would hold up its keystroke. */
function usePreparedSearch(index: ItemIndex) {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const prepare = () => {
      timer = setTimeout(() => prepareSearch(index, PREPARED_AT_ONCE) || prepare(), 16)
    }
    prepare()
    return () => clearTimeout(timer)
  }, [index])
}

function emptyTexts({ searchQuery, categoryId }: ItemFilter) {
  if (searchQuery) return { title: 'No Items Found', subtitle: `No items matched "${searchQuery}".` }
  return categoryId
    ? { title: 'Category Empty', subtitle: 'There are no items in this category yet.' }
    : { title: 'Select Category', subtitle: 'Choose a category above to view items.' }
}

const styles = StyleSheet.create({ grid: { paddingHorizontal: 14, paddingTop: 8 } })
