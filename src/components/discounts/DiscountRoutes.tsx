/*
 * Makes screens of the create and edit modals, both closed by going back.
 */
import { useLocalSearchParams } from 'expo-router'

import { handleBack } from '@/services/domain/app-functions'

import { CreateDiscountModal } from './CreateDiscountModal'
import { EditDiscountModal } from './EditDiscountModal'

export const CreateDiscountScreen = () => <CreateDiscountModal isRoute onClose={handleBack} />

export function EditDiscountScreen() {
  // Without the parameter the id is empty, which the modal answers with an alert and closes.
  const { discountId = '' } = useLocalSearchParams<{ discountId?: string }>()
  // The key remounts the modal for another id, so no loaded discount is carried over.
  return <EditDiscountModal key={discountId} isRoute discountId={discountId} onClose={handleBack} />
}
