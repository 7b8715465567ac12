import type { PostgrestError } from '@supabase/supabase-js'

/** The backend never answers more rows to one request. */
const pageSize = 1000

/** A longer list of ids in a filter makes the address of the request too long. */
export const idsPerRequest = 100

interface PagedQuery<Row> {
  order(column: 'id'): PagedQuery<Row>
  range(from: number, to: number): PromiseLike<{ data: Row[] | null; error: PostgrestError | null }>
}

type Answer<Row> = { data: Row[]; error: null } | { data: null; error: PostgrestError }

/**
 * Reads a list to its end: `() => supabase.from('pos_items').select('*').order('name')`. The id is added as
 * the last order, so that rows of equal names are neither skipped nor met twice at the edge of a page.
 */
export async function readAllPages<Row>(makeQuery: () => PagedQuery<Row>): Promise<Answer<Row>> {
  const rows = new Map<unknown, Row>()
  for (let from = 0; ; from += pageSize) {
    const { data, error } = await makeQuery()
      .order('id')
      .range(from, from + pageSize - 1)
    if (error) return { data: null, error }
    // A row added meanwhile pushes the last one of a page into the next page, too.
    for (const row of data ?? []) rows.set((row as { id?: unknown }).id ?? row, row)
    if ((data ?? []).length < pageSize) return { data: [...rows.values()], error: null }
  }
}
