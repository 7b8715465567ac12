import { FlashList } from '@shopify/flash-list'
import { useRef } from 'react'
import type { SwipeableMethods } from 'react-native-gesture-handler/ReanimatedSwipeable'
import { useShallow } from 'zustand/react/shallow'

import { ListCell } from '@/components/ui/list/ListCell'
import { usePOSCart } from '@/hooks/usePOSCart'

import { CartRow } from './CartRow'
import { UnfinishedSale } from './UnfinishedSale'

const itself = (lineId: string) => lineId

/** Drawn again only when a line comes or goes: each row follows its own line. */
export function CartLines({ onEdit }: { onEdit: (lineId: string) => void }) {
  const lineIds = usePOSCart(useShallow((cart) => cart.items.map(({ id }) => id)))
  const updateItemQuantity = usePOSCart((cart) => cart.updateItemQuantity)
  const openRowRef = useRef<SwipeableMethods>(null)
  const remove = (lineId: string) => void updateItemQuantity(lineId, 0)

  return (
    <FlashList
      data={lineIds}
      CellRendererComponent={ListCell}
      keyExtractor={itself}
      ListFooterComponent={UnfinishedSale}
      // While the field for scans has the focus, Android 10 and older would lose every tap.
      keyboardShouldPersistTaps="always"
      // The line just added is the one that the cashier looks for.
      maintainVisibleContentPosition={{ autoscrollToBottomThreshold: 0.2 }}
      renderItem={({ item }) => (
        <CartRow lineId={item} openRowRef={openRowRef} onEdit={onEdit} onDelete={remove} />
      )}
    />
  )
}
