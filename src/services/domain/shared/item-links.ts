import { queryRecords } from '@/services/platform/database/records'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'

import { readAll } from './backend-reads'
import { type CatalogScope, replaceCopies, toCondition, toFilters } from './scope'

type Tables = Database['public']['Tables']
type LinkTable = 'pos_tax_items' | 'pos_item_modifier_groups'

const firstDigitsOf = (id: string, digits: number) => parseInt(id.slice(0, digits), 16)

/** The same sum as the backend's `sum_item_links`. Each product stays below 2^53. */
const sumOf = (links: readonly Tables[LinkTable]['Row'][]) =>
  links.reduce((sum, link) => {
    const [otherId, order] = 'tax_id' in link ? [link.tax_id, 0] : [link.group_id, link.sort_order]
    const ends = firstDigitsOf(link.item_id, 5) + firstDigitsOf(otherId, 5) + order
    return sum + ((firstDigitsOf(link.id, 7) * ends) % 2_147_483_647)
  }, 0)

/**
 * The links of the backend. They are asked for at every start and reconnect, and there may be as many as items. So they
 * are only sent when this device's copies differ.
 */
export async function fetchItemLinks<Table extends LinkTable>(
  table: Table,
  scope: CatalogScope,
): Promise<Tables[Table]['Row'][]> {
  const copied = toCondition(scope)
  const copies = await queryRecords<Tables[Table]['Row']>(table, copied.where, copied.values)
  const p_table: LinkTable = table
  if (copies.length > 0) {
    const { data } = await supabase.rpc('sum_item_links', { p_table, p_location_id: scope.locationId })
    if (data === sumOf(copies)) return copies
  }
  const links = await readAll(() => supabase.from(p_table).select('*').match(toFilters(scope)))
  await replaceCopies(table, links, copied, 'synced')
  return links as Tables[Table]['Row'][]
}
