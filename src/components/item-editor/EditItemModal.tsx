/*
 * Opens an existing item for editing, as a layer over a caller's view or as a route that has just
 * the item's id. Both get the item from `useOpenedItem` and show a waiting text until it is there,
 * then hand it to the same form. The route goes back when it ends; the layer reports to its
 * caller.
 */
import { useLocalSearchParams } from 'expo-router'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'
import type { CatalogItem } from '@/types/catalog'

import { EditItemForm } from './item/edit/EditItemForm'
import { useOpenedItem } from './item/edit/useOpenedItem'
import type { PassedLists } from './item/useItemEditor'

interface EditItemModalProps extends PassedLists {
  isVisible: boolean
  /** The row of the caller's list. Without its variations the item is read again. */
  item: CatalogItem | null | undefined
  onClose: () => void
  /** After a save or a deletion; `onClose` follows. */
  onItemUpdated?: () => void
}

/**
 * The key gives another item a fresh layer, so no state of the previous item's form carries over.
 */
export function EditItemModal({ isVisible, item, ...props }: EditItemModalProps) {
  return isVisible && item ? <ItemLayer key={item.id} listed={item} {...props} /> : null
}

type ItemLayerProps = Omit<EditItemModalProps, 'isVisible' | 'item'> & { listed: CatalogItem }

function ItemLayer({ listed, onClose, onItemUpdated, ...lists }: ItemLayerProps) {
  const missing = 'Could not load item details. Please try again.'
  // `listed` is the row the caller has already, which the route below cannot offer.
  const item = useOpenedItem({ itemId: listed.id, listed, missing, onClose })
  const finish = () => {
    onItemUpdated?.()
    onClose()
  }
  if (item) return <EditItemForm {...lists} item={item} isRoute={false} onSaved={finish} onClose={onClose} />
  return (
    <CenteredModalSheet visible title="Edit Item" onClose={onClose}>
      <Waiting text="Loading item..." />
    </CenteredModalSheet>
  )
}

export function EditItem() {
  const { itemId = '' } = useLocalSearchParams<{ itemId?: string }>()
  // Another id mounts a new route, for the same reason as the key of the layer.
  return <ItemRoute key={itemId} itemId={itemId} />
}

function ItemRoute({ itemId }: { itemId: string }) {
  const item = useOpenedItem({ itemId, missing: 'Item not found', onClose: handleBack })
  if (item) return <EditItemForm item={item} isRoute onSaved={handleBack} onClose={handleBack} />
  return (
    <Screen title="Edit Item" onClose={handleBack}>
      <Waiting text="Loading item..." />
    </Screen>
  )
}
