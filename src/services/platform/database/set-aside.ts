import { sqliteFiles } from '../device/sqlite-files'
import { isLogDamaged } from './salvage/log'

// A damaged file is renamed, not deleted. Somebody may still get data out of it, and copying what can be read may
// have been interrupted. Its logs go with it, since they have the newest sales.

const logs = ['-wal', '-journal']

/** Each is as large as the register's database. */
const mostFiles = 2

/** The numbers of the damaged files, the newest first. */
const numbersOf = (name: string, files: readonly string[]): number[] =>
  files
    .flatMap((file) =>
      file.startsWith(`${name}.damaged-`) ? parseInt(file.slice(name.length + 9)) || [] : [],
    )
    .filter((number, index, all) => all.indexOf(number) === index)
    .sort((a, b) => b - a)

const asideName = (name: string, number: number) => `${name}.damaged-${number}`

/** Close the file first. */
export async function setAside(name: string): Promise<void> {
  const files = await sqliteFiles.list(name)
  const numbers = numbersOf(name, files)
  for (const number of numbers.slice(mostFiles - 1)) {
    for (const end of ['', ...logs]) {
      if (files.includes(asideName(name, number) + end))
        await sqliteFiles.remove(asideName(name, number) + end)
    }
  }
  if (files.includes(name)) await sqliteFiles.rename(name, asideName(name, (numbers[0] ?? 0) + 1))
  await finishSettingAside(name)
}

/** Call it before opening the file: SQLite does not report a damaged log, and overwrites what follows the damage. */
export async function setDamagedLogAside(name: string): Promise<void> {
  await finishSettingAside(name)
  const log = `${name}-wal`
  const isThere = (await sqliteFiles.list(name)).includes(log)
  if (isThere && isLogDamaged(await sqliteFiles.read(log))) await setAside(name)
}

/**
 * The app may have been stopped after the database was renamed and before its logs. SQLite would delete such a log,
 * or read it into the new file.
 */
async function finishSettingAside(name: string): Promise<void> {
  const files = await sqliteFiles.list(name)
  const [newest] = numbersOf(name, files)
  if (files.includes(name) || !newest) return
  for (const log of logs) {
    if (files.includes(name + log)) await sqliteFiles.rename(name + log, asideName(name, newest) + log)
  }
  if (files.includes(`${name}-shm`)) await sqliteFiles.remove(`${name}-shm`)
}

/** The newest damaged file, or null. */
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
