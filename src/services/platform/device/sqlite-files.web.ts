import { deleteDatabaseAsync } from 'expo-sqlite'

import { listFileHandles, openFolder, SQLITE_FOLDER } from './origin-files.web'
import { claimDatabase } from './sole-tab.web'
import type { SqliteFiles } from './sqlite-files'

// expo-sqlite stores SQLite's files in a folder of its own, under random names. The real name is at the start of each
// file. They stay open as long as the page lives, so they can be copied and deleted, but not renamed. A renamed file
// becomes a copy in the folder "damaged".

const headSize = 4096

const listFiles = async (folder: string): Promise<File[]> =>
  Promise.all((await listFileHandles(folder)).map((handle) => handle.getFile()))

async function listOpenFiles(): Promise<Map<string, Blob>> {
  const files = await listFiles(SQLITE_FOLDER)
  const named = files.map(async (file) => {
    const path = await file.slice(0, 512).text()
    return [path.split('\0')[0]!.slice(1), file.slice(headSize)] as const
  })
  return new Map((await Promise.all(named)).filter(([name]) => name))
}

/** The user or the browser may clear the storage under an open page, which then goes on with files that are gone. */
export const isStorageCleared = async (): Promise<boolean> => (await listFiles(SQLITE_FOLDER)).length === 0

const listDamagedFiles = async () =>
  new Map((await listFiles('damaged')).map((file) => [file.name, file as Blob]))

async function find(name: string): Promise<Blob> {
  const file = (await listOpenFiles()).get(name) ?? (await listDamagedFiles()).get(name)
  if (!file) throw new Error(`There is no file ${name}`)
  return file
}

async function remove(name: string): Promise<void> {
  if ((await listOpenFiles()).has(name)) await deleteDatabaseAsync(name)
  else await (await openFolder('damaged')).removeEntry(name)
}

export const sqliteFiles: SqliteFiles = {
  async list(database) {
    // Another tab may be writing the files.
    await claimDatabase(database)
    const names = [...(await listOpenFiles()).keys(), ...(await listDamagedFiles()).keys()]
    return names.filter((name) => name.startsWith(database))
  },
  read: async (name) => new Uint8Array(await (await find(name)).arrayBuffer()),
  async rename(from, to) {
    const handle = await (await openFolder('damaged')).getFileHandle(to, { create: true })
    const copy = await handle.createWritable()
    await copy.write(await find(from))
    await copy.close()
    await remove(from)
  },
  remove,
}
