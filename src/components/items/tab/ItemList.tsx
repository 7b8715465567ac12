import { useDeferredValue, useMemo } from 'react'

import { searchItems } from '@/components/items/search-items'
import { Segments } from '@/components/ui/form/Segments'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import type { QueryState } from '@/components/ui/list/QueryView'
import { useActivateItem } from '@/hooks/queries/useItemWrites'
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

const NONE_DEACTIVATED = {
  iconName: 'cube-outline',
  title: 'No Deactivated Items',
  subtitle: 'Items that are hidden from sales stand here until they are activated again.',
} as const

const keyOf = ({ id }: CatalogItem) => id

interface ItemListProps {
  query: QueryState<CatalogItem[]>
  canEdit: boolean
  /** Shows deactivated items instead of those for sale. */
  areDeactivated: boolean
  onShowDeactivated: (areDeactivated: boolean) => void
  onEdit: (item: CatalogItem) => void
}

export function ItemList(props: ItemListProps) {
  const { query, canEdit, areDeactivated, onShowDeactivated, onEdit } = props
  const { mutateAsync: activate } = useActivateItem()
  const formatPrice = useCurrencyFormatter()
  const search = useScanSearch()
  const searched = useDeferredValue(search.value)
  const rows = useMemo(() => searchItems(query.data ?? [], searched), [query.data, searched])
  return (
    <QueryList
      query={query}
      rows={rows}
      keyOf={keyOf}
      search={{ ...search, noMatch: NO_MATCH }}
      empty={areDeactivated ? NONE_DEACTIVATED : NONE_YET}
      header={
        <Column padding="sm">
          <Segments
            choices={[
              { label: 'For sale', value: false },
              { label: 'Deactivated', value: true },
            ]}
            value={areDeactivated}
            onChange={onShowDeactivated}
          />
        </Column>
      }
      failedTitle={FAILED_TITLE}
      retryLabel="Retry"
      renderRow={(item) => (
        <ItemCard
          item={item}
          canEdit={canEdit}
          formatPrice={formatPrice}
          onEdit={onEdit}
          onActivate={areDeactivated ? activate : undefined}
        />
      )}
    />
  )
}
