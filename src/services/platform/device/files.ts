import { getDocumentAsync } from 'expo-document-picker'
import { File, Paths } from 'expo-file-system'
import { isAvailableAsync, shareAsync } from 'expo-sharing'

import type { OutgoingFile, PickedFile } from '@/types/files'

/** Null when the user chose none. */
export async function pickFile(mimeTypes: string[]): Promise<PickedFile | null> {
  const { assets } = await getDocumentAsync({ type: mimeTypes, copyToCacheDirectory: true })
  const [file] = assets ?? []
  return file ? { uri: file.uri, name: file.name, mimeType: file.mimeType, size: file.size } : null
}

export const readFileBytes = (uri: string): Promise<Uint8Array> => new File(uri).bytes()

/** Gives a file to the user: as a share sheet, or a download in a browser. False when neither works. */
export async function shareFile({ name, mimeType, content, title }: OutgoingFile): Promise<boolean> {
  if (!(await isAvailableAsync())) return false
  const file = new File(Paths.cache, name.replace(/[/\\]/g, '_'))
  file.create({ overwrite: true })
  file.write(content)
  await shareAsync(file.uri, { mimeType, dialogTitle: title })
  return true
}
