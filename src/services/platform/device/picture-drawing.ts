import { ImageManipulator, SaveFormat } from 'expo-image-manipulator'

import type { Drawing } from '@/utils/small-picture'

import { readFileBytes } from './files'

/** The picture in that width, ready to be saved. WebP can be transparent. */
export async function drawPicture(uri: string, width: number): Promise<Drawing> {
  const image = await ImageManipulator.manipulate(uri).resize({ width }).renderAsync()
  return async (quality) => {
    const saved = await image.saveAsync({ compress: quality, format: SaveFormat.WEBP })
    const { length } = await readFileBytes(saved.uri)
    return { uri: saved.uri, size: length, name: 'picture.webp', mimeType: 'image/webp' }
  }
}
