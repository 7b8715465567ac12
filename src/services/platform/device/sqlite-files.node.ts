import { readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'

import type { SqliteFiles } from './sqlite-files'
import { sqliteFolder } from './sqlite.node'

const find = (name: string) => join(sqliteFolder(), name)

export const sqliteFiles: SqliteFiles = {
  list: async (database) => readdirSync(sqliteFolder()).filter((name) => name.startsWith(database)),
  read: async (name) => Uint8Array.from(readFileSync(find(name))),
  rename: async (from, to) => renameSync(find(from), find(to)),
  remove: async (name) => rmSync(find(name)),
}
