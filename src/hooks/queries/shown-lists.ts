import type { QueryKey } from '@tanstack/react-query'

import { buildCategoryHierarchy, withDescendants } from '@/services/domain/pos-service/category-tree'
import { queryClient } from '@/services/platform/query-client'
import type { Category } from '@/types/catalog'

// Shows a write in the cached lists at once. They are also read again, but over a slow line that takes long, and a user
// who does not see a new record creates it twice.

interface Listed {
  id: string
  name: string
}

/** The fields of a list's key that narrow it, by the column they ask for. */
const COLUMNS: Record<string, string> = {
  locationId: 'location_id',
  categoryId: 'category_id',
  floorId: 'floor_id',
  parentId: 'parent_id',
}
const SHAPES = ['includeInactive', 'withCounts', 'hierarchy']

/** False for a searched or paged list: only a read can tell what belongs to it. */
function belongsTo([, , filters]: QueryKey, record: object): boolean {
  const row = record as Record<string, unknown>
  return Object.entries(filters ?? {}).every(([name, value]) => {
    const column = COLUMNS[name]
    if (column) return value === 'all' || value === row[column]
    return !value || SHAPES.includes(name)
  })
}

/** A new row comes first, until its list is read again in its own order. */
export const withSaved = <Row extends { id: string }>(rows: readonly Row[], saved: Row): Row[] =>
  rows.some(({ id }) => id === saved.id)
    ? rows.map((row) => (row.id === saved.id ? { ...row, ...saved } : row))
    : [saved, ...rows]

/** Categories are listed as a tree, unless they come with their counts or are those of one parent. */
const isTree = ([family, , filters]: QueryKey) =>
  family === 'categories' && !['withCounts', 'parentId'].some((field) => field in ((filters as object) ?? {}))

/** A tree is changed as a flat list and built again: a branch may have moved. */
const changeLists = (lists: QueryKey, change: (rows: Listed[], key: QueryKey) => Listed[]) => {
  for (const [key, rows] of queryClient.getQueriesData<unknown>({ queryKey: lists })) {
    if (!Array.isArray(rows)) continue
    const changed = change(isTree(key) ? withDescendants(rows) : rows, key)
    queryClient.setQueryData(key, isTree(key) ? buildCategoryHierarchy(changed as Category[]) : changed)
  }
}

/** Puts a new record in its place by name. A changed one stays where it is. */
export function showInLists<Row extends Listed>(lists: QueryKey, saved: Row): void {
  changeLists(lists, (rows, key) => {
    if (rows.some(({ id }) => id === saved.id))
      return rows.map((row) => (row.id === saved.id ? { ...row, ...saved } : row))
    if (!belongsTo(key, saved)) return rows
    const next = rows.findIndex(({ name }) => name?.localeCompare(saved.name) > 0)
    return next < 0 ? [...rows, saved] : [...rows.slice(0, next), saved, ...rows.slice(next)]
  })
}

/** Changes rows that the lists have already. */
export const changeRows = <Row>(lists: QueryKey, change: (row: Row) => Row): void =>
  changeLists(lists, (rows) => (rows as Row[]).map(change) as Listed[])

export const dropFromLists = (lists: QueryKey, id: string): void =>
  changeLists(lists, (rows) => rows.filter((row) => row.id !== id))
