import { randomUUID } from '@/services/platform/device/random'
import { extensionOf, uploadFile } from '@/services/platform/uploads'
import type { PickedFile } from '@/types/files'

/** Gives the document's address. The bucket is public, so its name must not be found by counting milliseconds. */
export const uploadAttachment = (file: PickedFile): Promise<string> =>
  uploadFile({
    bucket: 'expense-attachments',
    path: `expense-attachments/${Date.now()}-${randomUUID()}.${extensionOf(file.name, 'dat')}`,
    file,
    contentType: file.mimeType,
  })
