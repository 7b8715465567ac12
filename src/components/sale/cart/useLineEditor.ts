import { useState } from 'react'

import { usePOSCart } from '@/hooks/usePOSCart'

/** Which line is open for editing. */
export function useLineEditor() {
  const [lineId, setLineId] = useState<string | null>(null)
  const item = usePOSCart((cart) => cart.items.find(({ id }) => id === lineId))
  const updateItemQuantity = usePOSCart((cart) => cart.updateItemQuantity)
  const updateItemPrice = usePOSCart((cart) => cart.updateItemPrice)
  const updateItemNote = usePOSCart((cart) => cart.updateItemNote)
  // Closes with its line for good: the same goods, added again, get a line with the same id.
  if (lineId && !item) setLineId(null)

  return {
    edit: (id: string) => setLineId(id),
    sheet: {
      visible: item !== undefined,
      item,
      onClose: () => setLineId(null),
      onUpdateQuantity: updateItemQuantity,
      onUpdatePrice: updateItemPrice,
      onUpdateNote: updateItemNote,
      onRemoveItem: (id: string) => updateItemQuantity(id, 0),
    },
  }
}
