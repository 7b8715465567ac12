/*
 * Lists the shop's discounts with a search field and opens the create and edit modals on top of
 * the list. The catalog query feeds the list, or an error view whose retry refetches it. The
 * search text lives in the app store and not here, so a text set elsewhere filters this list too.
 * Which modal is open is local state: a flag for creating, an id for editing.
 */
import { useState } from 'react'

import { ViewOnlyBadge } from '@/components/categories/ViewOnlyBadge'
import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { LoadFailed } from '@/components/ui/list/QueryView'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { usePreloadedDiscounts } from '@/hooks/queries/usePreloadedCatalog'
import { useFilters, useSetSearchQuery } from '@/store/useAppStore'
import type { Discount } from '@/types/catalog'

import { CreateDiscountModal } from './CreateDiscountModal'
import { DiscountListItem } from './DiscountListItem'
import { EditDiscountModal } from './EditDiscountModal'

/**
 * Serves two cases: a search that leaves no row, and an empty list while a search text is set.
 */
const NO_MATCH = {
  iconName: 'pricetag-outline',
  title: 'No Discounts Found',
  subtitle: 'No discounts match your search criteria. Try adjusting your search or create a new discount.',
} as const

const NONE_YET = {
  iconName: 'pricetag-outline',
  title: 'No Discounts Yet',
  subtitle: 'Create your first discount to apply it at checkout and increase sales.',
} as const

/**
 * The name alone is searched, so a text such as "10%" does not find a discount by its value.
 */
const textsOf = ({ name }: Discount) => [name]

export function DiscountScreen() {
  const discounts = usePreloadedDiscounts()
  // Asked at the press: without the right to create, the flag below stays false and no form opens.
  const may = usePermissionGuard('inventory')
  const { searchQuery } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  // The modal is mounted only while this is true, so its entries are gone once it closes.
  const [isCreating, setCreating] = useState(false)
  // Holds the id and not the row, because the modal reads the record afresh. The id is also the
  // modal's key, so another discount gets a new form.
  const [editedId, setEditedId] = useState<string | null>(null)

  return (
    <Column fill gap={0}>
      <ScreenHeader
        title="Discounts"
        actions={
          <>
            <ViewOnlyBadge />
            <Button compact icon="add" label="Create" onPress={() => may('create') && setCreating(true)} />
          </>
        }
      />
      {discounts.isError ? (
        <LoadFailed
          title="Error loading discounts"
          error={discounts.error}
          retryLabel="Retry"
          onRetry={discounts.refetch}
        />
      ) : (
        <QueryList
          query={discounts}
          keyOf={({ id }) => id}
          search={{
            placeholder: 'Search Discounts',
            value: searchQuery,
            onChange: setSearchQuery,
            textsOf,
            noMatch: NO_MATCH,
          }}
          empty={searchQuery ? NO_MATCH : NONE_YET}
          renderRow={(discount) => <DiscountListItem discount={discount} onPress={setEditedId} />}
        />
      )}
      {isCreating && <CreateDiscountModal onClose={() => setCreating(false)} />}
      {editedId && (
        <EditDiscountModal key={editedId} discountId={editedId} onClose={() => setEditedId(null)} />
      )}
    </Column>
  )
}
