import { FlashList } from '@shopify/flash-list'
import { useRef } from 'react'
import type { SwipeableMethods } from 'react-native-gesture-handler/ReanimatedSwipeable'

import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOSCart } from '@/hooks/usePOSCart'
import type { CartLine } from '@/types/cart'

import { CartRow } from './CartRow'

const idOf = ({ id }: CartLine) => id

export function CartLines({ onEdit }: { onEdit: (line: CartLine) => void }) {
  const formatMoney = useCurrencyFormatter()
  const items = usePOSCart((cart) => cart.items)
  const updateItemQuantity = usePOSCart((cart) => cart.updateItemQuantity)
  const openRowRef = useRef<SwipeableMethods>(null)
  const remove = (lineId: string) => void updateItemQuantity(lineId, 0)

  return (
    <FlashList
      data={items}
      keyExtractor={idOf}
      // While the field for scans has the focus, Android 10 and older would lose every tap.
      keyboardShouldPersistTaps="always"
      // The line just added is the one that the cashier looks for.
      maintainVisibleContentPosition={{ autoscrollToBottomThreshold: 0.2 }}
      renderItem={({ item }) => (
        <CartRow
          line={item}
          formatMoney={formatMoney}
          openRowRef={openRowRef}
          onEdit={onEdit}
          onDelete={remove}
        />
      )}
    />
  )
}
