import { useEffect, useEffectEvent, useState } from 'react'

import { getItemById } from '@/services/domain/pos-service/items'
import { showAlert } from '@/services/platform/device/alert'
import type { CatalogItem } from '@/types/catalog'

interface Opening {
  itemId: string
  /** Used as it is if it has its variations. Otherwise the item is read. */
  listed?: CatalogItem
  /** The alert's text when there is no such item. */
  missing: string
  onClose: () => void
}

/** The item that a form starts from; null while it is read. No refetch replaces it, nor does the form's own save. */
export function useOpenedItem({ itemId, listed, missing, onClose }: Opening): CatalogItem | null {
  const [item, setItem] = useState(listed?.variations?.length ? listed : null)
  const giveUp = useEffectEvent((message: string) => {
    showAlert('Error', message)
    onClose()
  })

  useEffect(() => {
    if (item) return
    let isOpen = true
    getItemById(itemId).then(
      (found) => isOpen && (found ? setItem(found) : giveUp(missing)),
      (error) => {
        console.error('Error initializing item data:', error)
        if (isOpen) giveUp('Failed to load item data. Please try again.')
      },
    )
    return () => {
      isOpen = false
    }
  }, [item, itemId, missing])

  return item
}
