import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'
import { hashText } from '@/utils/hash'
import { isNoAnswer } from '@/utils/errors'
import { pause } from '@/utils/time'

import { requireOwner } from './owner'

// Lists that hardly ever change are asked for at every start and reconnect. They travel only when they have changed.

type List =
  'profiles' | 'team_members' | 'job_roles' | 'pos_taxes' | 'pos_modifier_groups' | 'pos_modifier_options'

const GATHER_MS = 50

let asking: Promise<Partial<Record<List, number>> | null> | null = null

/** Null from a backend that does not know them yet. */
async function ask() {
  await pause(GATHER_MS)
  asking = null
  const { data, error } = await supabase.rpc('sum_lists')
  if (isNoAnswer(error)) throw error
  return error ? null : (data as Partial<Record<List, number>>)
}

/**
 * What the backend has of these lists: the same text as long as none of their rows is written, added or deleted. Asked
 * before the lists are read, it can't hide a change that comes in between. Null when the backend does not tell.
 */
async function sumLists(...lists: List[]): Promise<string | null> {
  const sums = await (asking ??= ask())
  return sums && lists.map((list) => sums[list] ?? 0).join()
}

interface KeptList<Row> {
  /** What it is made of; the first one names it. */
  lists: [List, ...List[]]
  /** Where it is only a part of them: which. */
  scope?: object
  fetch: () => Promise<Row[]>
  /** This device's, which `fetch` renews. */
  readCopies: () => Promise<Row[]>
}

/**
 * The order of the fields does not count, for the device has another one than the backend. Nor does the time of
 * creation, which the device sets itself for what is created here. PINs are left out: one could be found from the hash.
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
 * A list as the backend has it. The copies stand for it while the backend's sums are those of the last read, and the
 * copies what that read brought: a late answer to an earlier one may have written over them.
 */
export async function fetchUnlessKept<Row extends object>({
  lists,
  scope,
  fetch,
  readCopies,
}: KeptList<Row>) {
  const key = scopedStorageKey(`read-${lists[0]}${scope ? JSON.stringify(scope) : ''}`, await requireOwner())
  const last = kvStorage.getRecord<{ sums?: string; hash?: number }>(key)
  if (!last) {
    // A new device waits for the list alone: it may sell without taxes until then.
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
  // One that has just begun brings the same. One that hangs is no reason to hang with it.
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
