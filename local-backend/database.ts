import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'

import { PGlite, type Transaction } from '@electric-sql/pglite'

import { listApplied, migrate, readMigrations, type Migration } from './migrations'
import type { Claims } from './tokens'

const CACHE = path.join(__dirname, '../node_modules/.cache/local-backend')

export interface BackendDatabase {
  /** Runs one request in a transaction, with the role and claims of its sender, so that row rules apply. */
  asCaller<T>(claims: Claims, work: (tx: Transaction) => Promise<T>): Promise<T>
  /** The platform's own work (accounts, files, change feeds), without row rules. */
  asPlatform<T>(work: (tx: Transaction) => Promise<T>): Promise<T>
  /** Postgres notifications. They arrive after the commit that sent them. */
  listen(channel: string, callback: (payload: string) => void): Promise<() => Promise<void>>
  close(): Promise<void>
}

/**
 * A database with the platform's schemas and all migrations. Making one takes several seconds, so a snapshot is saved
 * until one of its files changes.
 */
async function loadSnapshot(migrations: Migration[]): Promise<Blob> {
  const hash = createHash('sha256')
  for (const { name, sql } of migrations) hash.update(`${name}\n${sql}\n`)
  const file = path.join(CACHE, `${hash.digest('hex').slice(0, 16)}.tar`)
  if (existsSync(file)) return new Blob([new Uint8Array(await readFile(file))])

  const pg = await PGlite.create()
  await migrate(pg, migrations)
  const snapshot = await pg.dumpDataDir('none')
  await pg.close()
  await mkdir(CACHE, { recursive: true })
  // Several processes may make the same snapshot at once, so each writes its own file.
  const draft = `${file}.${process.pid}`
  await writeFile(draft, new Uint8Array(await snapshot.arrayBuffer()))
  await rename(draft, file)
  return snapshot
}

/** Renames the folder with the data. Some of its migrations were deleted, so it cannot be brought up to date. */
async function setAside(folder: string) {
  const aside = `${folder}-until-${new Date().toISOString().replaceAll(':', '-')}`
  await rename(folder, aside)
  console.error(`The data are of an older build. They were set aside in ${aside}, and new ones begin.`)
}

/** Without a folder everything is in memory and gone when the process ends. */
export async function openDatabase(dataDir?: string): Promise<BackendDatabase> {
  const migrations = await readMigrations()
  const isNew = !dataDir || !existsSync(path.join(dataDir, 'PG_VERSION'))
  if (dataDir) await mkdir(dataDir, { recursive: true })
  const pg = await PGlite.create({
    dataDir,
    loadDataDir: isNew ? await loadSnapshot(migrations) : undefined,
  })
  if (dataDir && !isNew) {
    const names = new Set(migrations.map(({ name }) => name))
    const applied = new Set(await listApplied(pg))
    // After a change of branch the data may come from a later build. They then have all migrations of this one.
    const isOlder = [...names].some((name) => !applied.has(name))
    if (isOlder && [...applied].some((name) => !names.has(name))) {
      await pg.close()
      await setAside(path.dirname(dataDir))
      return openDatabase(dataDir)
    }
    await migrate(pg, migrations)
  }

  return {
    asCaller: (claims, work) =>
      pg.transaction(async (tx) => {
        await tx.query(`select set_config('request.jwt.claims', $1, true), set_config('role', $2, true)`, [
          JSON.stringify(claims),
          claims.role,
        ])
        return work(tx)
      }),
    asPlatform: (work) => pg.transaction(work),
    listen: (channel, callback) => pg.listen(channel, callback),
    close: () => pg.close(),
  }
}
