import { extensionOf, uploadFile } from '@/services/platform/uploads'
import type { PickedFile } from '@/types/files'

const normalizeImageContentType = (extension: string) =>
  `image/${extension.toLowerCase().replace(/^jpg$/, 'jpeg')}`

/** Returns the picture's public address. */
export function uploadItemImage(file: PickedFile): Promise<string> {
  const extension = extensionOf(file.name, 'jpg')
  return uploadFile({
    bucket: 'pos',
    path: `item-images/${Date.now()}.${extension}`,
    file,
    contentType: normalizeImageContentType(extension),
  })
}
