/*
 * Gives the benches a temporary folder for their data and, in it, plain databases with the schema
 * copied from the register's. The register's own database must be ready before that, since the
 * schema is read from it. The folder goes when the process exits.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import Database from 'better-sqlite3'

import { ensureDatabaseReady, executeSelectQuery } from '@/services/platform/database/engine'

const folder = mkdtempSync(join(tmpdir(), 'register-bench-'))
process.env.REGISTER_DATA_DIR = folder
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))

let opened = 0

/** A second file with the register's own tables and settings, for what the same rows cost without the register. */
export async function openBareDatabase() {
  await ensureDatabaseReady()
  // The order puts tables (0) before indexes and triggers (1), which cannot be created without
  // their table. Indexes that SQLite makes by itself have no SQL and are left out.
  const schema = await executeSelectQuery<{ sql: string }>(
    `SELECT sql FROM sqlite_master WHERE sql IS NOT NULL ORDER BY type <> 'table'`,
  )
  const bare = new Database(join(folder, `bare-${++opened}.db`))
  bare.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = OFF;')
  for (const { sql } of schema) bare.exec(sql)
  return bare
}

export type BareDatabase = Awaited<ReturnType<typeof openBareDatabase>>

/**
 * The columns id and name give "(id, name) VALUES (?, ?)", so values must be passed in the order
 * of the columns.
 */
export function bareInsert(bare: BareDatabase, table: string, columns: readonly string[]) {
  const places = columns.map(() => '?').join(', ')
  return bare.prepare(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${places})`)
}
