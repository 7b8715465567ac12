/*
 * Opens the form for a new item in two ways: as a modal over another view, and as a route that
 * goes back after saving or closing.
 */
import { handleBack } from '@/services/domain/app-functions'

import { CreateItemForm } from './item/create/CreateItemForm'

interface CreateItemModalProps {
  isVisible: boolean
  onClose: () => void
  /** `onClose` follows. */
  onItemCreated?: (categoryId: string | null) => void
}

/** Each opening starts from an empty form. */
export function CreateItemModal({ isVisible, onClose, onItemCreated }: CreateItemModalProps) {
  // Rendering nothing unmounts the form, and its entries go with it.
  if (!isVisible) return null
  const finish = (categoryId: string | null) => {
    onItemCreated?.(categoryId)
    onClose()
  }
  return <CreateItemForm isRoute={false} onSaved={finish} onClose={onClose} />
}

export const CreateItem = () => <CreateItemForm isRoute onSaved={handleBack} onClose={handleBack} />
