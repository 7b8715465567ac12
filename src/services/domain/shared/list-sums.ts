import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'
import { hashText } from '@/utils/hash'
import { isNoAnswer } from '@/utils/errors'
import { pause } from '@/utils/time'

import { requireOwner } from './owner'

// Some lists hardly ever change, but are asked for at every start and reconnect. They are only sent when they have
// changed.

type List =
  'profiles' | 'team_members' | 'job_roles' | 'pos_taxes' | 'pos_modifier_groups' | 'pos_modifier_options'

const GATHER_MS = 50

let asking: Promise<Partial<Record<List, number>> | null> | null = null

/** Null from an older backend, which has no sums. */
async function ask() {
  await pause(GATHER_MS)
  asking = null
  const { data, error } = await supabase.rpc('sum_lists')
  if (isNoAnswer(error)) throw error
  return error ? null : (data as Partial<Record<List, number>>)
}

/**
 * A text that changes whenever a row of these lists is written, added or deleted. Ask for it before reading the lists:
 * then no change in between is missed. Null when the backend has no sums.
 */
async function sumLists(...lists: List[]): Promise<string | null> {
  const sums = await (asking ??= ask())
  return sums && lists.map((list) => sums[list] ?? 0).join()
}

interface SummedList<Row> {
  /** The tables that it is read from. The first one names it. */
  lists: [List, ...List[]]
  /** Which part of the tables, when it is not all. */
  scope?: object
  fetch: () => Promise<Row[]>
  /** The copies on this device, which `fetch` updates. */
  readCopies: () => Promise<Row[]>
}

/**
 * The order of the fields does not count: this device has another than the backend. Nor does the time of creation,
 * which the device sets itself. PINs are left out, because a PIN could be found from the hash.
 */
const hashRow = (row: object) =>
  hashText(
    JSON.stringify({ ...row, created_at: '', pin_code: '' }, (_, value: unknown) =>
      isRecord(value) ? Object.entries(value).sort() : value,
    ),
  )

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const JUST_BEGUN_MS = 1000

const reads = new Map<string, { sums: string; begun: number; rows: Promise<object[]> }>()

const hashRows = (rows: readonly object[]) => rows.reduce((sum, row) => sum + hashRow(row), 0)

/**
 * The list as the backend has it. It is only fetched when the backend's sums have changed since the last time, or when
 * the copies are no longer those of that time: the late answer to an earlier read may have replaced them.
 */
export async function fetchIfChanged<Row extends object>({
  lists,
  scope,
  fetch,
  readCopies,
}: SummedList<Row>) {
  const key = scopedStorageKey(`read-${lists[0]}${scope ? JSON.stringify(scope) : ''}`, await requireOwner())
  const last = kvStorage.getRecord<{ sums?: string; hash?: number }>(key)
  if (!last) {
    // The first time, only the list is asked for: until it comes, a new device may sell without taxes.
    const rows = await fetch()
    kvStorage.setJSON(key, {})
    return rows
  }
  const sums = await sumLists(...lists)
  if (sums && last.sums === sums) {
    const copies = await readCopies()
    if (hashRows(copies) === last.hash) return copies
  }
  if (!sums) return fetch()
  const other = reads.get(key)
  // Shares a read that has just begun. An older one may hang.
  if (other?.sums === sums && Date.now() - other.begun < JUST_BEGUN_MS) return other.rows as Promise<Row[]>
  const own = { sums, begun: Date.now(), rows: fetch() }
  reads.set(key, own)
  try {
    const rows = await own.rows
    kvStorage.setJSON(key, { sums, hash: hashRows(rows) })
    return rows
  } finally {
    if (reads.get(key) === own) reads.delete(key)
  }
}
