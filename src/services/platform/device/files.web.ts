import { getDocumentAsync } from 'expo-document-picker'

import type { OutgoingFile, PickedFile } from '@/types/files'

export async function pickFile(mimeTypes: string[]): Promise<PickedFile | null> {
  const { assets } = await getDocumentAsync({ type: mimeTypes, base64: false })
  const [file] = assets ?? []
  return file ? { uri: file.uri, name: file.name, mimeType: file.mimeType, size: file.size } : null
}

export const readFileBytes = async (uri: string): Promise<Uint8Array> =>
  new Uint8Array(await (await fetch(uri)).arrayBuffer())

const DOWNLOAD_BEGUN_MS = 60_000

export async function shareFile({ name, mimeType, content }: OutgoingFile): Promise<boolean> {
  const href = URL.createObjectURL(new Blob([content as BlobPart], { type: mimeType }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_BEGUN_MS)
  return true
}
