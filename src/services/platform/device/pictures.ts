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
  return toFile(await launch({ mediaTypes: 'images', allowsEditing: true, aspect: [1, 1], quality }))
}

/** Android may end the app while its camera is open. This returns the picture that was taken then, once. */
export async function takePendingPicture(): Promise<PickedFile | null> {
  const answer = await ImagePicker.getPendingResultAsync()
  return answer && 'assets' in answer ? toFile(answer) : null
}

async function toFile({ assets }: ImagePicker.ImagePickerResult): Promise<PickedFile | null> {
  const [picture] = assets ?? []
  if (!picture) return null
  const { uri, mimeType, fileSize: size, width } = picture
  // The type follows from the name. A browser's address has none, and on a device the cropped copy may have another
  // type than the original.
  const name = (uri.startsWith('file:') ? uri.split('/').at(-1) : picture.fileName) ?? ''
  return makeSmall({ uri, name, mimeType, size, width }, drawPicture)
}
