import { createHash } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'

/** The bytes of stored objects, by bucket and path. */
export interface Files {
  write(object: string, bytes: Uint8Array): Promise<void>
  read(object: string): Promise<Uint8Array>
  remove(object: string): Promise<void>
}

function filesInMemory(): Files {
  const files = new Map<string, Uint8Array>()
  return {
    write: async (object, bytes) => void files.set(object, bytes),
    read: async (object) => files.get(object)!,
    remove: async (object) => void files.delete(object),
  }
}

export function openFiles(dataDir: string | null): Files {
  if (!dataDir) return filesInMemory()
  const folder = path.join(dataDir, 'files')
  // Paths come from clients. As a hash, none can lead out of the folder.
  const fileOf = (object: string) => path.join(folder, createHash('sha256').update(object).digest('hex'))
  return {
    async write(object, bytes) {
      await mkdir(folder, { recursive: true })
      await writeFile(fileOf(object), bytes)
    },
    read: (object) => readFile(fileOf(object)),
    remove: (object) => rm(fileOf(object), { force: true }),
  }
}
