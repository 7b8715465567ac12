import type { PickedFile } from '@/types/files'

import { readFileBytes } from './device/files'
import { supabase } from './supabase'

/** Up to five letters or digits after the last dot of the last segment: nothing else of a name may reach a path. */
export const extensionOf = (name: string, fallback: string): string =>
  /\.([a-z\d]{1,5})$/i.exec(name)?.[1] ?? fallback

interface Upload {
  bucket: 'pos' | 'expense-attachments'
  path: string
  file: Pick<PickedFile, 'uri'>
  contentType?: string
}

/** Stores a new object, never in place of another, and gives its public address. */
export async function uploadFile({ bucket, path, file, contentType }: Upload): Promise<string> {
  const bytes = await readFileBytes(file.uri)
  const storage = supabase.storage.from(bucket)
  const { error } = await storage.upload(path, bytes, { ...(contentType && { contentType }), upsert: false })
  if (error) throw error
  return storage.getPublicUrl(path).data.publicUrl
}
