/** What was changed of a record, and what the same fields held when it was loaded. Other fields are in neither. */
export interface Edit<Fields> {
  loaded: Partial<Fields>
  changed: Partial<Fields>
}

/** Of a record of which only a list was changed. */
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
  /** Whether the person who changed the list has left nothing in it. */
  isEmpty: boolean
}

/** By the entries' ids, so that an entry which neither list knows stays as it is. */
export function listChangesBetween<Entry extends object>(
  loaded: readonly Entry[],
  now: readonly Entry[],
  idOf: (entry: Entry) => string,
): ListChanges<Entry> {
  const before = new Map(loaded.map((entry) => [idOf(entry), entry]))
  const kept = new Set(now.map(idOf))
  return {
    added: now.filter((entry) => !before.has(idOf(entry))),
    changed: now.flatMap((entry) => {
      const id = idOf(entry)
      const edit = before.has(id) && changesBetween(before.get(id)!, entry)
      return edit && Object.keys(edit.changed).length > 0 ? [{ id, ...edit }] : []
    }),
    removed: [...before.keys()].filter((id) => !kept.has(id)),
    isEmpty: now.length === 0,
  }
}
