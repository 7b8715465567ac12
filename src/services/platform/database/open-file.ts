import { messageOf } from '@/utils/errors'

import { OPEN_ELSEWHERE } from '../device/open-elsewhere'
import { openSqlite } from '../device/sqlite'
import type { SqliteConnection, SqliteDatabase } from '../device/sqlite-driver'
import { sqliteFiles } from '../device/sqlite-files'
import { appEvents } from '../events'
import { isDamage, isDiskFailure, isDiskFull } from './damage'
import { createLastingConnection } from './lasting-connection'
import { type Salvage, takeOver } from './salvage/take-over'
import { createTables } from './schema'
import { readSetAside, setAside, setDamagedLogAside } from './set-aside'

// Foreign keys are not enforced: a sale must be stored even when its customer is not on the device. With `synchronous
// = NORMAL` a power cut would lose the latest sales.
const pragmas = `
  PRAGMA journal_mode = WAL;
  PRAGMA busy_timeout = 5000;
  PRAGMA synchronous = FULL;
  PRAGMA foreign_keys = OFF;
`

const nothing: Salvage = { saved: { sales: 0, tickets: 0, hours: 0, changes: 0 }, broken: [] }

async function salvageInto(tx: SqliteConnection, name: string): Promise<Salvage | null> {
  const damaged = await readSetAside(name)
  if (!damaged) return null
  try {
    return await tx.exclusive((part) => takeOver(part, damaged.file, damaged.log))
  } catch (error) {
    // The next start tries again, when there is room on the disk.
    if (isDiskFull(error)) throw error
    console.error('[Database] Nothing of the damaged file could be read:', error)
    return nothing
  }
}

/** A register that can open must open, even if the log cannot be checked. */
async function checkLog(name: string): Promise<void> {
  try {
    await setDamagedLogAside(name)
  } catch (error) {
    if (isDiskFull(error) || messageOf(error) === OPEN_ELSEWHERE) throw error
    console.error('[Database] The log could not be checked:', error)
  }
}

/**
 * Opens the file. When it is new, the same transaction makes its tables and fills them with what can be read of a
 * damaged file before it.
 */
async function openFile(name: string): Promise<SqliteDatabase> {
  await checkLog(name)
  const database = await openSqlite(name)
  try {
    await database.exec(pragmas)
    let salvage: Salvage | null = null
    await createTables(database, async (tx) => {
      salvage = await salvageInto(tx, name)
    })
    if (salvage) appEvents.emit('DATABASE_REPLACED', salvage)
    return database
  } catch (error) {
    await closeAnyway(database)
    throw error
  }
}

const closeAnyway = (database: SqliteDatabase) =>
  database.close().catch((error) => console.warn('[Database] The file was not closed:', error))

async function openSoundFile(name: string): Promise<SqliteDatabase> {
  try {
    return await openFile(name)
  } catch (error) {
    if (!isDamage(error)) throw error
    console.error('[Database] The file is damaged:', error)
    await setAside(name)
    return openFile(name)
  }
}

const isThere = async (name: string) => (await sqliteFiles.list(name)).includes(name)

/** Opens the file. If it is damaged, opens a new one with everything that can be read of it. */
export async function openLocalDatabase(name: string): Promise<SqliteConnection> {
  const open = () => openSoundFile(name)
  const isLost = async (error: unknown) => isDamage(error) || (isDiskFailure(error) && !(await isThere(name)))
  return createLastingConnection(await open(), open, isLost, async (lost) => {
    // A browser may have cleared its storage under the page.
    if (!(await isThere(name))) appEvents.emit('DATABASE_REPLACED', { ...nothing, isDeleted: true })
    await closeAnyway(lost)
    await setAside(name)
    return open()
  })
}
