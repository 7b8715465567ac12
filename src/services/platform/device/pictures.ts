import * as ImagePicker from 'expo-image-picker'

import type { PickedFile, PictureRequest } from '@/types/files'

/** A square picture. Null when the user chose none, "refused" when the app may not ask. */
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
  // A browser's address of a picture tells nothing of its kind; a device's cropped copy may be of another kind
  // than its original's name says.
  const name = picture.uri.startsWith('file:') ? picture.uri.split('/').at(-1) : picture.fileName
  return { uri: picture.uri, name: name ?? '', mimeType: picture.mimeType, size: picture.fileSize }
}
