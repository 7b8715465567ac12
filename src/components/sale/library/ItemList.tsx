import { FlashList, type FlashListRef } from '@shopify/flash-list'
import { memo, type Ref } from 'react'
import { StyleSheet, View } from 'react-native'

import { ListCell } from '@/components/ui/list/ListCell'
import { SPACE } from '@/constants/layout'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOSCart } from '@/hooks/usePOSCart'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import type { CatalogItem } from '@/types/catalog'

import { useSaleLayout } from '../useSaleLayout'
import { CatalogItemRow, type ViewMode } from './CatalogItemRow'
import { refreshLibrary } from './library-refresh'

interface ItemListProps {
  items: CatalogItem[]
  viewMode: ViewMode
  onPress: (item: CatalogItem) => void
  onEndReached: () => void
  listRef: Ref<FlashListRef<CatalogItem>>
}

const idOf = ({ id }: CatalogItem) => id

/** Most keystrokes find the same items as the one before, and then the list is not drawn again. */
const showsTheSame = (before: ItemListProps, now: ItemListProps) =>
  before.viewMode === now.viewMode &&
  before.onPress === now.onPress &&
  before.onEndReached === now.onEndReached &&
  before.items.length === now.items.length &&
  before.items.every((item, index) => item === now.items[index])

export const ItemList = memo(function ItemList({
  items,
  viewMode,
  onPress,
  onEndReached,
  listRef,
}: ItemListProps) {
  const { isTablet, gridColumns } = useSaleLayout()
  const formatPrice = useCurrencyFormatter()
  const allowOutOfStockSales = useCheckoutSettingsStore((settings) => settings.allowOutOfStockSales)
  const isGrid = viewMode === 'grid'
  const columns = isGrid ? gridColumns : 1
  return (
    <FlashList
      key={columns}
      ref={listRef}
      data={items}
      CellRendererComponent={ListCell}
      keyExtractor={idOf}
      // One row of cards beyond the edge: a keystroke draws all of them anew.
      drawDistance={160}
      numColumns={columns}
      onEndReached={onEndReached}
      onEndReachedThreshold={2}
      renderItem={({ item }) => (
        <CatalogItemRow
          item={item}
          viewMode={viewMode}
          isTablet={isTablet}
          allowOutOfStockSales={allowOutOfStockSales}
          formatPrice={formatPrice}
          onPress={onPress}
        />
      )}
      maintainVisibleContentPosition={{ disabled: true }}
      keyboardShouldPersistTaps="handled"
      refreshing={false}
      onRefresh={refreshLibrary}
      contentContainerStyle={isGrid && styles.grid}
      ListFooterComponent={RoomForCart}
    />
  )
}, showsTheSame)

/** A component of its own, so that the first line of a cart does not draw the list again. */
function RoomForCart() {
  const { isTablet } = usePosLayout()
  const hasLines = usePOSCart((cart) => cart.items.length > 0)
  return <View style={{ height: !hasLines ? SPACE.lg : isTablet ? 110 : 76 }} />
}

const styles = StyleSheet.create({ grid: { paddingHorizontal: 14, paddingTop: 8 } })
