/** Which fields of a record were changed, and what they were when it was loaded. */
export interface Edit<Fields> {
  loaded: Partial<Fields>
  changed: Partial<Fields>
}

/** For a record of which only a list was changed. */
export const NO_EDIT: Edit<object> = { loaded: {}, changed: {} }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

export function changesBetween<Fields extends object>(loaded: Fields, now: Fields): Edit<Fields> {
  const fields = (Object.keys(now) as (keyof Fields)[]).filter((field) => !isSame(loaded[field], now[field]))
  const pick = (from: Fields) =>
    Object.fromEntries(fields.map((field) => [field, from[field]])) as Partial<Fields>
  return { loaded: pick(loaded), changed: pick(now) }
}

/** The same edit in other words, such as the columns of a table. */
export const convertEdit = <Fields, Columns>(
  { loaded, changed }: Edit<Fields>,
  convert: (fields: Partial<Fields>) => Partial<Columns>,
): Edit<Columns> => ({ loaded: convert(loaded), changed: convert(changed) })

export interface ListChanges<Entry> {
  added: Entry[]
  changed: (Edit<Entry> & { id: string })[]
  removed: string[]
  /** True when the user has removed every entry. */
  isEmpty: boolean
}

/** Compares by the entries' ids. An entry in neither list stays as it is. */
export function listChangesBetween<Entry extends object>(
  loaded: readonly Entry[],
  now: readonly Entry[],
  idOf: (entry: Entry) => string,
): ListChanges<Entry> {
  const before = new Map(loaded.map((entry) => [idOf(entry), entry]))
  const remaining = new Set(now.map(idOf))
  return {
    added: now.filter((entry) => !before.has(idOf(entry))),
    changed: now.flatMap((entry) => {
      const id = idOf(entry)
      const edit = before.has(id) && changesBetween(before.get(id)!, entry)
      return edit && Object.keys(edit.changed).length > 0 ? [{ id, ...edit }] : []
    }),
    removed: [...before.keys()].filter((id) => !remaining.has(id)),
    isEmpty: now.length === 0,
  }
}
