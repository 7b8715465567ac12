import { useDeferredValue, useMemo } from 'react'

import { searchItems } from '@/components/items/search-items'
import { QueryList } from '@/components/ui/list/QueryList'
import type { QueryState } from '@/components/ui/list/QueryView'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { CatalogItem } from '@/types/catalog'

import { ItemCard } from './ItemCard'
import { useScanSearch } from './useScanSearch'

export const FAILED_TITLE = 'Error loading items:'

const NONE_YET = {
  iconName: 'cube-outline',
  title: 'No Items Yet',
  subtitle: "You haven't created any items yet. Get started by adding your first item to inventory.",
} as const

const NO_MATCH = {
  iconName: 'cube-outline',
  title: 'No Items Found',
  subtitle: 'No items match your search criteria. Try adjusting your search or create a new item.',
} as const

const keyOf = ({ id }: CatalogItem) => id

interface ItemListProps {
  query: QueryState<CatalogItem[]> & { data: CatalogItem[] }
  canEdit: boolean
  onEdit: (item: CatalogItem) => void
}

export function ItemList({ query, canEdit, onEdit }: ItemListProps) {
  const formatPrice = useCurrencyFormatter()
  const search = useScanSearch()
  const searched = useDeferredValue(search.value)
  const rows = useMemo(() => searchItems(query.data, searched), [query.data, searched])
  return (
    <QueryList
      query={query}
      rows={rows}
      keyOf={keyOf}
      search={{ ...search, noMatch: NO_MATCH }}
      empty={NONE_YET}
      failedTitle={FAILED_TITLE}
      retryLabel="Retry"
      renderRow={(item) => (
        <ItemCard item={item} canEdit={canEdit} formatPrice={formatPrice} onEdit={onEdit} />
      )}
    />
  )
}
