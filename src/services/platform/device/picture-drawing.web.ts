import type { Drawing } from '@/utils/small-picture'

/** The picture in that width, ready to be saved. Not every browser writes WebP, so transparent parts become white. */
export async function drawPicture(uri: string, width: number): Promise<Drawing> {
  const picture = await createImageBitmap(await (await fetch(uri)).blob())
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = Math.max(1, Math.round((picture.height * width) / picture.width))
  const context = canvas.getContext('2d')!
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()

  return async (quality) => {
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality))
    if (!blob) throw new Error('The browser could not save the picture')
    return { uri: URL.createObjectURL(blob), size: blob.size, name: 'picture.jpg', mimeType: blob.type }
  }
}
