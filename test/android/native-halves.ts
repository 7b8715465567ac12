/*
 * Does in plain Node what native code does on a phone: databases are files in a temporary folder,
 * secrets are entries of a map, and permissions, camera and contacts give fixed answers. Both
 * stores last as long as this module stays loaded, so an app that is started a second time finds
 * what the first start has saved. `removeDatabases` has to come last, as it deletes the folder
 * beneath any open database.
 */
import { randomFillSync, randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'

import Database from 'better-sqlite3'

// What Android itself does for the libraries.

const folder = mkdtempSync(path.join(tmpdir(), 'register-android-'))

export const sqlite = {
  async openDatabaseAsync(name: string) {
    const database = new Database(path.join(folder, name))
    // better-sqlite3 enforces foreign keys by default, while SQLite itself does not unless it is
    // told to.
    database.pragma('foreign_keys = OFF')
    return {
      execAsync: async (sql: string) => void database.exec(sql),
      isInTransactionAsync: async () => database.inTransaction,
      async prepareAsync(sql: string) {
        const statement = database.prepare<unknown[]>(sql)
        return {
          async executeAsync(values: unknown[]) {
            // `reader` tells whether the statement gives rows. better-sqlite3 throws if `all` is
            // called on one that gives none, or `run` on one that does. An INSERT with RETURNING
            // therefore gives its rows here, but reports 0 changes.
            const rows = statement.reader ? statement.all(values) : []
            const written = statement.reader ? { changes: 0, lastInsertRowid: 0 } : statement.run(values)
            return {
              changes: written.changes,
              lastInsertRowId: Number(written.lastInsertRowid),
              getAllAsync: async () => rows,
            }
          },
          finalizeAsync: async () => undefined,
        }
      },
    }
  },
}

export const removeDatabases = () => rmSync(folder, { recursive: true, force: true })

const secrets = new Map<string, string>()

/**
 * Lets through letters, digits, underscores, dots and hyphens: `user.pin-1` passes, while
 * `user:pin` and an empty key throw. The callers are async, so theirs is a rejected promise.
 */
function checked(key: string): string {
  if (!/^[\w.-]+$/.test(key)) throw new Error(`Invalid key provided to SecureStore: ${key}`)
  return key
}

export const secureStore = {
  getItemAsync: async (key: string) => secrets.get(checked(key)) ?? null,
  setItemAsync: async (key: string, value: string) => void secrets.set(checked(key), value),
  deleteItemAsync: async (key: string) => void secrets.delete(checked(key)),
}

export const crypto = { randomUUID, getRandomValues: (bytes: Uint8Array) => randomFillSync(bytes) }

/** The user has allowed everything. */
export const permissions = {
  checkPermission: async () => true,
  requestPermission: async () => 'granted',
  requestMultiplePermissions: async (names: string[]) => Object.fromEntries(names.map((name) => [name, 'granted'])),
}

export const camera = {
  Camera: { requestCameraPermissionsAsync: async () => ({ granted: true }) },
  CameraView: 'CameraView',
}

export const contacts = {
  ContactField: {},
  Contact: {
    getAllDetails: async () => [{ id: '1', fullName: 'Hassan Kombo', phones: [{ number: '+255713820446' }] }],
  },
}
