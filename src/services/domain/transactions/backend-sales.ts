import { forIdsInTurn, readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { anyContains } from '@/services/domain/shared/filter-values'
import { supabase } from '@/services/platform/supabase'
import type {
  TransactionLine,
  TransactionPart,
  TransactionRecord,
  TransactionScope,
} from '@/types/transaction'

import { parsePaymentItemModifiers } from './line-modifiers'
import { enrichPaymentsWithTeamMembers } from './payment-team-member'

const PAGE_SIZE = 20

const listedColumns = `id, reference, api_source, provider_id, amount, product, callback_status, response_desc,
  payment_status, created_at, updated_at, user_id, payment_method, customer_id, discount_amount, discount_id, team_member_id,
  shift_log_id, mobile_no, client_txn_id`

const embedded = `customer:customers(id, first_name, last_name, email, phone_number),
  items:payment_items(id, payment_id, item_id, variation_id, quantity, price_per_unit, total_price, discount_amount,
    discount_id, notes, tax_amount, tax_details, modifiers, item:pos_items(name, image_url, tile_color), variation:pos_variations(name)),
  receipts(id, receipt_type, receipt_format, print_status, printed_at, created_at)`

interface BackendLine extends TransactionLine {
  item: { name: string; image_url: string | null; tile_color: string | null } | null
  variation: { name: string | null } | null
}

function toLine({ item, variation, ...line }: BackendLine): TransactionLine {
  const modifiers = parsePaymentItemModifiers(line.modifiers)
  // The fee of a web order is no item: its name is stored as an option, without an id.
  const fee = item ? undefined : modifiers.find(({ option_id }) => !option_id)
  return {
    ...line,
    modifiers: fee ? [] : modifiers,
    itemName: item?.name ?? fee?.name,
    variationName: variation?.name,
    itemImage: item?.image_url,
    itemTileColor: item?.tile_color,
  }
}

const toRecords = (rows: (Omit<TransactionRecord, 'items'> & { items: BackendLine[] })[]) =>
  enrichPaymentsWithTeamMembers<TransactionRecord>(
    rows.map((row) => ({ ...row, items: row.items.map(toLine) })),
    true,
  )

const filtersOf = async ({ teamMemberId, locationId }: Partial<TransactionScope>) => ({
  user_id: await requireUserId(),
  ...(teamMemberId && { team_member_id: teamMemberId }),
  ...(locationId && { location_id: locationId }),
})

export interface TransactionPage {
  payments: TransactionRecord[]
  offset: number
  /** Not the real total: one more than was read so far, while there is a next page. */
  totalCount: number
}

type ListScope = TransactionScope & { searchQuery: string }

const searched = <Query extends { or: (filters: string) => Query }>(query: Query, text: string): Query =>
  text ? query.or(anyContains(['reference', 'mobile_no', 'product'], text)) : query

/** The query comes in an object: by itself, `await` would send it. */
const listedSales = async (scope: ListScope) => {
  const sales = supabase
    .from('payments')
    .select(`${listedColumns}, ${embedded}`)
    .match(await filtersOf(scope))
  return { sales: searched(sales, scope.searchQuery) }
}

/** Newest first. One row more than a page is asked for, in place of a count that would grow with the shop. */
export async function fetchTransactions(
  scope: ListScope,
  offset: number,
  limit = PAGE_SIZE,
): Promise<TransactionPage> {
  const { sales } = await listedSales(scope)
  const { data } = await sales
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .range(offset, offset + limit)
    .throwOnError()
  return { payments: await toRecords(data.slice(0, limit)), offset, totalCount: offset + data.length }
}

/** Only those that belong to the list. */
export async function fetchTransactionsById(
  scope: ListScope,
  ids: readonly number[],
): Promise<TransactionRecord[]> {
  const answers = await forIdsInTurn(ids.map(String), async (some) => {
    const { sales } = await listedSales(scope)
    return sales.in('id', some.map(Number)).throwOnError()
  })
  return toRecords(answers.flatMap(({ data }) => data))
}

/** When each sale of the list was last changed, for sales made from `since` on. */
export async function listVersions(scope: ListScope, since?: string) {
  const filters = await filtersOf(scope)
  return readAll(() => {
    const versions = searched(
      supabase.from('payments').select('id, updated_at').match(filters),
      scope.searchQuery,
    )
    return since ? versions.gte('created_at', since) : versions
  })
}

export async function findBackendSale(
  id: number,
  teamMemberId: string | null,
): Promise<TransactionRecord | null> {
  const { data } = await supabase
    .from('payments')
    .select(`*, parts:payment_parts(*), ${embedded}`)
    .match({ id, ...(await filtersOf({ teamMemberId })) })
    .throwOnError()
  return (await toRecords(data))[0] ?? null
}

export async function listPaymentParts(paymentId: number): Promise<TransactionPart[]> {
  const parts = supabase.from('payment_parts').select('*').eq('payment_id', paymentId).order('part_index')
  return (await parts.throwOnError()).data
}
