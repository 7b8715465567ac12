import { createHash } from 'node:crypto'
import { readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'

import { readMigrations } from '../local-backend/migrations'

/** The migrations that projects have, with their checksums in the format of "sha256sum". */
const LIST = path.join(__dirname, '../supabase/tests/upgrade/landed.sha256')

export const readLanded = async (): Promise<string[]> => (await readFile(LIST, 'utf8')).trim().split('\n')

/** All migrations as lines of that list, in their order. */
export const listMigrations = async (): Promise<string[]> =>
  (await readMigrations()).map(({ name, sql }) => {
    const folder = /^\d/.test(name) ? 'supabase/migrations' : 'local-backend/sql'
    return `${createHash('sha256').update(sql).digest('hex')}  ${folder}/${name}`
  })

const dayOf = (line: string) => /\/(\d{8})/.exec(line)?.[1] ?? ''

/** Those that the list lacks. The newest day's may still change. */
export async function listUnnoted(): Promise<string[]> {
  const [landed, all] = await Promise.all([readLanded(), listMigrations()])
  return all.slice(landed.length).filter((line) => dayOf(line) < dayOf(all.at(-1)!))
}

/** Lines that are there stay: they tell of an edit. */
export const noteLanded = async (): Promise<void> =>
  writeFile(LIST, [...(await readLanded()), ...(await listUnnoted()), ''].join('\n'))
