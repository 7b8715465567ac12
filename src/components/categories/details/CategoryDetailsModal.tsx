/*
 * Shows a category in place of the list, with its actions, contents and the dialogs for assigning
 * and editing items. The outer component remembers which subcategory is open and renders the same
 * inner screen for either level. The inner screen starts from the listed row and switches to the
 * loaded details when they arrive. A deletion replaces the contents with a progress bar, then
 * closes the screen on success or shows an alert on failure.
 */
import { useState } from 'react'

import { AssignItemsModal } from '@/components/departments/AssignItemsModal'
import { EditItemModal } from '@/components/item-editor/EditItemModal'
import { useEditedItem } from '@/components/item-editor/useEditedItem'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { ProgressBar } from '@/components/ui/ProgressBar'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { PREFETCHED_DETAILS_MS } from '@/hooks/queries/catalog-list'
import { useCategoryDetails } from '@/hooks/queries/useCategories'
import { useRemoveCategory } from '@/hooks/queries/useCategoryWrites'
import { usePreloadedUnits, useRefreshPreloadedData } from '@/hooks/queries/usePreloadedCatalog'
import { useBackAction } from '@/hooks/useBackAction'
import { useIsInFront } from '@/hooks/useIsInFront'
import { useIsShown } from '@/hooks/useIsShown'
import type { ItemsFate } from '@/services/domain/pos-service/category-removal'
import { showAlert } from '@/services/platform/device/alert'
import { useSetSearchQuery } from '@/store/useAppStore'
import type { Category } from '@/types/catalog'
import { reasonOf } from '@/utils/errors'

import { useCategoryName } from '../shared/useCategoryName'
import { ViewOnlyBadge } from '../ViewOnlyBadge'
import { CategoryActions } from './CategoryActions'
import { CategoryContents } from './CategoryContents'

interface CategoryDetailsModalProps {
  /** The list's row, shown until the details have loaded. */
  category: Category & { itemCount?: number }
  onClose: () => void
}

/** Takes the place of the tab's list, and a subcategory in turn takes its place. */
export function CategoryDetailsModal({ category, onClose }: CategoryDetailsModalProps) {
  // Null means that the category itself is on screen. Closing a subcategory sets it back to null,
  // which leads to the category and not to the list. The changing key remounts the inner screen,
  // so its open dialogs and a running deletion's state don't carry over to the other category.
  const [subcategory, setSubcategory] = useState<Category | null>(null)
  return (
    <Details
      key={(subcategory ?? category).id}
      kind={subcategory ? 'subcategory' : 'category'}
      category={subcategory ?? category}
      onOpenSubcategory={setSubcategory}
      onClose={subcategory ? () => setSubcategory(null) : onClose}
    />
  )
}

interface DetailsProps extends CategoryDetailsModalProps {
  kind: 'category' | 'subcategory'
  onOpenSubcategory: (subcategory: Category) => void
}

function Details({ kind, category: listed, onOpenSubcategory, onClose }: DetailsProps) {
  const query = useCategoryDetails(listed.id, true, { staleTime: PREFETCHED_DETAILS_MS })
  // The listed row fills the header at once, and the loaded category replaces it, so a rename or
  // move shows after a refetch.
  const category = query.data?.category ?? listed
  // A top-level view passes null and thus has no parent name in its subtitle.
  const parentName = useCategoryName(kind === 'subcategory' ? category.parent_id : null)
  // An item may be sold in a unit that is no longer active.
  const units = usePreloadedUnits({ includeInactive: true }).data
  const { refreshCategories } = useRefreshPreloadedData()
  const setSearchQuery = useSetSearchQuery()
  const may = usePermissionGuard('inventory')
  const removal = useRemoveCategory()
  // Called as a function once the deletion ends, because the operator may have left the screen in
  // the meantime.
  const isShown = useIsShown()
  const [isAssigning, setAssigning] = useState(false)
  const edited = useEditedItem()

  // The search text is in a store shared with other screens, so it is cleared before closing;
  // otherwise the screen underneath would open filtered by it.
  function leave() {
    setSearchQuery('')
    onClose()
  }
  // The system's back action runs the same function as the header's button, so the search text is
  // cleared either way.
  useBackAction(leave, useIsInFront())

  // Leaving after the screen has gone would clear a search typed elsewhere, hence the check on
  // success. A failure is alerted even then. As the second argument of `then`, the alert handles a
  // failed deletion but not an error thrown by `leave`.
  const remove = (fate: ItemsFate) =>
    void removal.mutateAsync({ id: category.id, fate }).then(
      () => isShown() && leave(),
      (error) => showAlert('Deletion Failed', `${category.name}: ${reasonOf(error)}`),
    )

  // The item count comes from the loaded items, then from the listed row, then falls back to 0. A
  // loaded count of 0 beats a listed 5, because `??` skips just null and undefined.
  return (
    <Column fill gap={0}>
      <ScreenHeader
        title={category.name}
        subtitle={parentName && `${parentName} /`}
        onBack={leave}
        actions={
          <>
            <ViewOnlyBadge />
            <CategoryActions
              category={category}
              noun={kind}
              itemCount={query.data?.items.length ?? listed.itemCount ?? 0}
              disabled={removal.isPending}
              onDelete={remove}
            />
          </>
        }
      />
      {removal.isPending ? (
        <Column padding="lg">
          <Label tone="muted">{`Deleting ${kind}...`}</Label>
          <ProgressBar label="Deletion" share={removal.progress} />
        </Column>
      ) : (
        <CategoryContents
          kind={kind}
          query={query}
          onOpenSubcategory={onOpenSubcategory}
          onEditItem={edited.open}
          onAssign={() => may('update') && setAssigning(true)}
        />
      )}
      <AssignItemsModal
        isVisible={isAssigning}
        categoryId={category.id}
        categoryName={category.name}
        onClose={() => setAssigning(false)}
      />
      <EditItemModal
        isVisible
        item={edited.item}
        passedUnits={units}
        onItemUpdated={refreshCategories}
        onClose={edited.close}
      />
    </Column>
  )
}
