import type { PickedFile } from '@/types/files'

import { readFileBytes } from './device/files'
import { supabase } from './supabase'

/** The extension of a file name: up to five letters or digits. Nothing else of the name can get into a path. */
export const extensionOf = (name: string, fallback: string): string =>
  /\.([a-z\d]{1,5})$/i.exec(name)?.[1] ?? fallback

interface Upload {
  bucket: 'pos' | 'expense-attachments'
  path: string
  file: Pick<PickedFile, 'uri'>
  contentType?: string
}

/** Never replaces a file that is there. Returns the public address. */
export async function uploadFile({ bucket, path, file, contentType }: Upload): Promise<string> {
  const bytes = await readFileBytes(file.uri)
  const storage = supabase.storage.from(bucket)
  const { error } = await storage.upload(path, bytes, { ...(contentType && { contentType }), upsert: false })
  if (error) throw error
  return storage.getPublicUrl(path).data.publicUrl
}
