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

// References are declared but never enforced: a sale must be stored even when its customer is not on the device.
// FULL, because NORMAL leaves the latest writes to the system's memory: a power cut would take sales already paid for.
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
    // With room on the disk, the next start does it again.
    if (isDiskFull(error)) throw error
    console.error('[Database] Nothing of the damaged file could be read:', error)
    return nothing
  }
}

/** Whatever may be wrong with the log, a register that could open opens. */
async function checkLog(name: string): Promise<void> {
  try {
    await setDamagedLogAside(name)
  } catch (error) {
    if (isDiskFull(error) || messageOf(error) === OPEN_ELSEWHERE) throw error
    console.error('[Database] The log could not be checked:', error)
  }
}

/** A file is new until its tables and what was saved of the one before it are in it, all at once. */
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

/** Opens the file, or a new one with all that can be read of it. */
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
