import { uploadItemImage } from '@/services/domain/pos-service/item-images'
import { showAlert } from '@/services/platform/device/alert'
import type { PickedFile } from '@/types/files'
import { reasonOf } from '@/utils/errors'

import type { ItemFormKind } from './item-form'

/** The picture's public address; null when the upload failed, which the user is told. */
export async function uploadImage(file: PickedFile, { isCreating, isRoute }: ItemFormKind) {
  try {
    return await uploadItemImage(file)
  } catch (error) {
    console.error('Error uploading image:', error)
    showAlert(
      'Upload Failed',
      isCreating || isRoute
        ? 'Could not upload image. Please try again.'
        : `Could not upload image: ${reasonOf(error, 'Unknown error')}`,
    )
    return null
  }
}
