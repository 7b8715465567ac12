import { useEffect, useEffectEvent, useState } from 'react'

import { getItemById } from '@/services/domain/pos-service/items'
import { showAlert } from '@/services/platform/device/alert'
import type { CatalogItem } from '@/types/catalog'

interface Opening {
  itemId: string
  /** Spares the read when it has its variations. */
  given?: CatalogItem
  /** The alert's text when there is no such item. */
  missing: string
  onClose: () => void
}

/**
 * The item that a form starts from; null while it is read. It is no query: no later read, and no change of the cache
 * by the form's own save, may replace it.
 */
export function useOpenedItem({ itemId, given, missing, onClose }: Opening): CatalogItem | null {
  const [item, setItem] = useState(given?.variations?.length ? given : null)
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
