import { mkdtempSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import * as path from 'node:path'

import type { OutgoingFile, PickedFile } from '@/types/files'

const offered: PickedFile[] = []

/** Tests call this to choose the file or picture for the next picker. */
export function offerFile(name: string, content: string | Uint8Array, mimeType?: string): PickedFile {
  const uri = path.join(mkdtempSync(path.join(tmpdir(), 'register-file-')), name)
  writeFileSync(uri, content)
  const file = { uri, name, mimeType, size: Buffer.byteLength(content) }
  offered.push(file)
  return file
}

export const pickFile = async (_mimeTypes?: string[]): Promise<PickedFile | null> => offered.shift() ?? null

export const readFileBytes = async (uri: string): Promise<Uint8Array> => Uint8Array.from(await readFile(uri))

/** The files that the user got, the oldest first. */
export const sharedFiles: OutgoingFile[] = []

export async function shareFile(file: OutgoingFile): Promise<boolean> {
  sharedFiles.push(file)
  return true
}
