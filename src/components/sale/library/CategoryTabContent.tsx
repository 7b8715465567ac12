import type { FlashListRef } from '@shopify/flash-list'
import { memo, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { StyleSheet } from 'react-native'

import { CreateItemModal } from '@/components/item-editor/CreateItemModal'
import { EmptyState } from '@/components/ui/EmptyState'
import { usePreloadedItems } from '@/hooks/queries/usePreloadedCatalog'
import { useFreshState } from '@/hooks/useFreshState'
import { usePOSCart } from '@/hooks/usePOSCart'
import { useCanCreateInventory } from '@/store/useTeamStore'
import type { CatalogItem } from '@/types/catalog'

import { useNewSale } from '../useNewSale'
import type { ViewMode } from './CatalogItemRow'
import type { CategoryLevels } from './category-filters'
import {
  indexItems,
  keepPlaces,
  listItems,
  prepareSearch,
  type ItemFilter,
  type ItemIndex,
} from './item-index'
import { ItemList } from './ItemList'
import { useItemTap } from './useItemTap'

/** The list lays out every item that it gets. For a whole catalog, that would hold up typing. */
const ROOM_AT_ONCE = 200

interface CategoryTabContentProps {
  filter: ItemFilter
  levels: CategoryLevels
  enforcedDepartmentId: string | null
  viewMode: ViewMode
  /** The first item may stand in another category than the one on the screen. */
  onFirstItem: (categoryId: string | null) => void
}

/** The items to tap, which is how a sale is built. */
export const CategoryTabContent = memo(function CategoryTabContent({
  filter,
  levels,
  enforcedDepartmentId,
  viewMode,
  onFirstItem,
}: CategoryTabContentProps) {
  const { data: catalog, isLoading } = usePreloadedItems()
  const data = useSteadyPlaces(catalog)
  const { tapItem, picker } = useItemTap()

  const index = useMemo(
    () => indexItems(data, levels, enforcedDepartmentId),
    [data, levels, enforcedDepartmentId],
  )
  usePreparedSearch(index)
  const items = useMemo(() => listItems(index, filter), [index, filter])
  const [count, setCount] = useFreshState(filter, ROOM_AT_ONCE)
  const shownItems = useMemo(() => items.slice(0, count), [items, count])
  const showMore = useCallback(() => setCount((previous) => previous + ROOM_AT_ONCE), [setCount])

  const list = useRef<FlashListRef<CatalogItem>>(null)
  const showTop = () => list.current?.scrollToOffset({ offset: 0, animated: false })
  const { searchQuery, categoryId, subcategoryId } = filter
  useLayoutEffect(showTop, [searchQuery, categoryId, subcategoryId])
  useNewSale(showTop)

  const isEmpty = !isLoading && items.length === 0
  const mayCreate = useCanCreateInventory()
  const canAddFirst = mayCreate && data.length === 0 && !searchQuery
  const [isCreating, setCreating] = useFreshState(mayCreate, false)
  return (
    <>
      {isEmpty ? (
        <EmptyState
          iconName="cube-outline"
          {...emptyTexts(filter)}
          actionLabel={canAddFirst ? 'Add Your First Item' : undefined}
          onAction={() => setCreating(() => true)}
          style={styles.empty}
        />
      ) : (
        <ItemList
          listRef={list}
          items={shownItems}
          viewMode={viewMode}
          onPress={tapItem}
          onEndReached={showMore}
        />
      )}
      {picker}
      <CreateItemModal
        isVisible={isCreating}
        onItemCreated={onFirstItem}
        onClose={() => setCreating(() => false)}
      />
    </>
  )
})

/** Cashiers know the places of the items: what the office adds or renames moves only when the next sale begins. */
function useSteadyPlaces(items: CatalogItem[]): CatalogItem[] {
  const isSelling = usePOSCart((cart) => cart.items.length > 0)
  const [list, setList] = useState({ items, isSelling, placed: items })
  if (list.items !== items || list.isSelling !== isSelling) {
    const placed = list.isSelling && isSelling ? keepPlaces(list.placed, items) : items
    setList({ items, isSelling, placed })
  }
  return list.placed
}

const PREPARED_AT_ONCE = 500

/** Prepares the search ahead: in a big catalog, the first one would hold up typing. */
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
    : { title: 'No Items', subtitle: 'There are no items to sell yet.' }
}

const styles = StyleSheet.create({
  // As much room as a list: the way to the cart stays at the bottom, whatever the keyboard leaves.
  empty: { flex: 1 },
})
