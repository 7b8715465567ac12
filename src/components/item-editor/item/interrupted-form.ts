import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { useAuthStore } from '@/store/useAuthStore'
import type { CatalogItem } from '@/types/catalog'

import type { ItemFormValues } from './item-form'

/** An item's form, saved while the camera is open: a tablet with little memory ends the app behind it. */
export interface InterruptedForm {
  itemId: string
  /** The item as it was when the form opened. None for a new one. */
  opened?: CatalogItem
  values: ItemFormValues
}

const key = () => scopedStorageKey('interrupted-item-form', useAuthStore.getState().user?.id)

export const keepInterruptedForm = (form: InterruptedForm): void => void kvStorage.setJSON(key(), form)
export const findInterruptedForm = (): InterruptedForm | null => kvStorage.getRecord(key())
export const forgetInterruptedForm = (): void => kvStorage.remove(key())
