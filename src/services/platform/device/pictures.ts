import * as ImagePicker from 'expo-image-picker'

import type { PickedFile, PictureRequest } from '@/types/files'
import { makeSmall } from '@/utils/small-picture'

import { drawPicture } from './picture-drawing'

/** A square picture, made small. Null when the user chose none, "refused" when the app may not ask. */
export async function pickPicture({ source = 'library', quality = 0.8 }: PictureRequest = {}): Promise<
  PickedFile | null | 'refused'
> {
  const [askPermission, launch] =
    source === 'camera'
      ? [ImagePicker.requestCameraPermissionsAsync, ImagePicker.launchCameraAsync]
      : [ImagePicker.requestMediaLibraryPermissionsAsync, ImagePicker.launchImageLibraryAsync]
  if (!(await askPermission()).granted) return 'refused'
  const { assets } = await launch({ mediaTypes: 'images', allowsEditing: true, aspect: [1, 1], quality })
  const [picture] = assets ?? []
  if (!picture) return null
  const { uri, mimeType, fileSize: size, width } = picture
  // A browser's address of a picture tells nothing of its kind; a device's cropped copy may be of another kind
  // than its original's name says.
  const name = (uri.startsWith('file:') ? uri.split('/').at(-1) : picture.fileName) ?? ''
  return makeSmall({ uri, name, mimeType, size, width }, drawPicture)
}
