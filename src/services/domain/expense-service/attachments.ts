import { randomUUID } from '@/services/platform/device/random'
import { extensionOf, uploadFile } from '@/services/platform/uploads'
import type { PickedFile } from '@/types/files'

/** Returns the document's address. The bucket is public, so the name must not be guessable from the time. */
export const uploadAttachment = (file: PickedFile): Promise<string> =>
  uploadFile({
    bucket: 'expense-attachments',
    path: `expense-attachments/${Date.now()}-${randomUUID()}.${extensionOf(file.name, 'dat')}`,
    file,
    contentType: file.mimeType,
  })
