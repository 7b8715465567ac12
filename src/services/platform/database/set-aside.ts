import { sqliteFiles } from '../device/sqlite-files'
import { isLogDamaged } from './salvage/log'

// A damaged file is kept for whoever may still get something out of it, and for a take-over that was cut off. What is
// named after it belongs to it: without its log, a file lacks the newest sales.

const logs = ['-wal', '-journal']

/** Each is as large as the register's own. */
const mostKept = 2

/** The numbers of those that are there, the newest first. */
const numbersOf = (name: string, files: readonly string[]): number[] =>
  files
    .flatMap((file) =>
      file.startsWith(`${name}.damaged-`) ? parseInt(file.slice(name.length + 9)) || [] : [],
    )
    .filter((number, index, all) => all.indexOf(number) === index)
    .sort((a, b) => b - a)

const asideName = (name: string, number: number) => `${name}.damaged-${number}`

/** Call it when the file is closed. */
export async function setAside(name: string): Promise<void> {
  const files = await sqliteFiles.list(name)
  const numbers = numbersOf(name, files)
  for (const number of numbers.slice(mostKept - 1)) {
    for (const end of ['', ...logs]) {
      if (files.includes(asideName(name, number) + end))
        await sqliteFiles.remove(asideName(name, number) + end)
    }
  }
  if (files.includes(name)) await sqliteFiles.rename(name, asideName(name, (numbers[0] ?? 0) + 1))
  await finishSettingAside(name)
}

/**
 * Call it before each open: SQLite says nothing when the log is damaged, and writes over all that lies behind the damage.
 */
export async function setDamagedLogAside(name: string): Promise<void> {
  await finishSettingAside(name)
  const log = `${name}-wal`
  const isThere = (await sqliteFiles.list(name)).includes(log)
  if (isThere && isLogDamaged(await sqliteFiles.read(log))) await setAside(name)
}

/** After a stop between two files, SQLite would delete the log that has lost its file, or read it into the new one. */
async function finishSettingAside(name: string): Promise<void> {
  const files = await sqliteFiles.list(name)
  const [newest] = numbersOf(name, files)
  if (files.includes(name) || !newest) return
  for (const log of logs) {
    if (files.includes(name + log)) await sqliteFiles.rename(name + log, asideName(name, newest) + log)
  }
  if (files.includes(`${name}-shm`)) await sqliteFiles.remove(`${name}-shm`)
}

/** The one that was set aside last, or null. */
export async function readSetAside(name: string): Promise<{ file: Uint8Array; log?: Uint8Array } | null> {
  const files = await sqliteFiles.list(name)
  const [newest] = numbersOf(name, files)
  if (!newest || !files.includes(asideName(name, newest))) return null
  const log = `${asideName(name, newest)}-wal`
  return {
    file: await sqliteFiles.read(asideName(name, newest)),
    log: files.includes(log) ? await sqliteFiles.read(log) : undefined,
  }
}
