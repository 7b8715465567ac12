import { Directory, File } from 'expo-file-system'
import { defaultDatabaseDirectory } from 'expo-sqlite'

/** SQLite's files by their names. Rename and remove only closed ones. */
export interface SqliteFiles {
  /** The database and the files whose names begin with its name. */
  list(database: string): Promise<string[]>
  /** Parts that the device cannot read any more are zeros. */
  read(name: string): Promise<Uint8Array>
  rename(from: string, to: string): Promise<void>
  remove(name: string): Promise<void>
}

const openFolder = () => new Directory(`file://${defaultDatabaseDirectory}`)
const find = (name: string) => new File(openFolder(), name)

const bytesPerRead = 65_536

export const sqliteFiles: SqliteFiles = {
  async list(database) {
    const folder = openFolder()
    const names = folder.exists ? folder.list().map(({ name }) => name) : []
    return names.filter((name) => name.startsWith(database))
  },
  async read(name) {
    const handle = find(name).open()
    const bytes = new Uint8Array(handle.size ?? 0)
    for (let start = 0; start < bytes.length; start += bytesPerRead) {
      try {
        handle.offset = start
        bytes.set(handle.readBytes(Math.min(bytesPerRead, bytes.length - start)), start)
      } catch (error) {
        console.warn(`${name} cannot be read at ${start}:`, error)
      }
    }
    handle.close()
    return bytes
  },
  rename: async (from, to) => find(from).rename(to),
  remove: async (name) => find(name).delete(),
}
