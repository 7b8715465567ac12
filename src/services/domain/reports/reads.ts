import { supabase } from '@/services/platform/supabase'
import type {
  InvoicePayment,
  NamesById,
  ReportAudience,
  ReportCatalog,
  ReportExpense,
  ReportRows,
  ReportSale,
  ReportTeamMember,
  ReportVariation,
  UnifiedSalesReport,
} from '@/types/report'
import { fullName } from '@/utils/names'

import { expenseService } from '../expense-service'
import { readAll } from '../shared/backend-reads'
import { departmentIdOf } from '../shared/item-department'

// What a report reads besides the sales. A failure is thrown: it must not pass for a shop without any.

const byId = <Row extends { id: string }>(rows: Row[]) => new Map(rows.map((row) => [row.id, row]))

const namesOf = (rows: { id: string; name: string }[]): NamesById =>
  new Map(rows.map(({ id, name }) => [id, name]))

async function fetchCatalog({ userId, locationId }: ReportAudience): Promise<ReportCatalog> {
  const own = { user_id: userId }
  const isElsewhere = (row: { location_id: string | null }) =>
    !!locationId && !!row.location_id && row.location_id !== locationId
  const [items, variations, categories, departments] = await Promise.all([
    readAll(() => supabase.from('pos_items').select('id, name, category_id, department_id').match(own)),
    readAll(() =>
      supabase
        .from('pos_variations')
        .select('id, name, item_id, is_default, cost_price, past_costs')
        .match(own),
    ),
    readAll(() =>
      supabase.from('pos_categories').select('id, name, parent_id, department_id, location_id').match(own),
    ),
    readAll(() => supabase.from('pos_departments').select('id, name, location_id').match(own)),
  ])
  const categoriesById = byId(categories)
  return {
    items: byId(
      items.map((item) => ({
        ...item,
        department_id: departmentIdOf(item, (id) => categoriesById.get(id)?.department_id),
      })),
    ),
    variations: byId(variations as (ReportVariation & { id: string })[]),
    categoryNames: namesOf(categories),
    categoryParents: new Map(categories.map(({ id, parent_id }) => [id, parent_id])),
    departmentNames: namesOf(departments),
    elsewhere: new Set([...categories, ...departments].filter(isElsewhere).map(({ id }) => id)),
  }
}

async function fetchCustomerNames({ userId }: ReportAudience): Promise<NamesById> {
  const rows = await readAll(() =>
    supabase.from('customers').select('id, first_name, last_name').eq('user_id', userId),
  )
  return new Map(rows.map((row) => [row.id, fullName(row.first_name, row.last_name) || 'Unknown Customer']))
}

const fetchTeamMembers = ({ userId }: ReportAudience): Promise<ReportTeamMember[]> =>
  readAll(() =>
    supabase
      .from('team_members')
      .select('id, preferred_name, last_name, user_id, business_owner_id, location_id')
      .eq('business_owner_id', userId),
  )

async function fetchExpenses({ userId, locationId, onlyMemberId }: ReportAudience): Promise<ReportExpense[]> {
  return onlyMemberId || !locationId ? [] : expenseService.getExpenses(userId, locationId, 'all')
}

async function fetchInvoicePayments({
  userId,
  locationId,
  onlyMemberId,
}: ReportAudience): Promise<InvoicePayment[]> {
  if (onlyMemberId) return []
  const payments = await readAll(() =>
    supabase
      .from('invoice_payments')
      .select(
        `id, amount, payment_date, created_at,
         invoice:invoices!inner(total_amount, discount_amount, tax_amount, invoice_items(id, name, quantity, total_price))`,
      )
      .match({ 'invoice.user_id': userId, ...(locationId && { 'invoice.location_id': locationId }) })
      .order('created_at', { ascending: false }),
  )
  return payments.map((payment) => ({ ...payment, invoice_items: payment.invoice.invoice_items }))
}

export async function fetchReportRows(audience: ReportAudience): Promise<ReportRows> {
  const [catalog, customerNames, teamMembers, expenses, invoicePayments] = await Promise.all([
    fetchCatalog(audience),
    fetchCustomerNames(audience),
    fetchTeamMembers(audience),
    fetchExpenses(audience),
    fetchInvoicePayments(audience),
  ])
  return { ...catalog, customerNames, teamMembers, expenses, invoicePayments }
}

/** Reads again only those lists that lack something which these sales name. */
export async function withNamesFor(
  sales: ReportSale[],
  rows: ReportRows,
  audience: ReportAudience,
): Promise<ReportRows> {
  const lacks = (rowsById: { has(id: string): boolean }, ids: (string | null | undefined)[]) =>
    ids.some((id) => id && !rowsById.has(id))
  const [catalog, customerNames, teamMembers] = await Promise.all([
    lacks(
      rows.variations,
      sales.flatMap(({ lines }) => lines.map((line) => line.variation_id)),
    ) && fetchCatalog(audience),
    lacks(
      rows.customerNames,
      sales.map((sale) => sale.customer_id),
    ) && fetchCustomerNames(audience),
    lacks(
      byId(rows.teamMembers),
      sales.map((sale) => sale.team_member_id),
    ) && fetchTeamMembers(audience),
  ])
  if (!catalog && !customerNames && !teamMembers) return rows
  return { ...rows, ...catalog, ...(customerNames && { customerNames }), ...(teamMembers && { teamMembers }) }
}

/** Null when the backend has none: this device's own sums are shown then. */
export async function fetchUnifiedSalesReport(
  { userId, locationId }: ReportAudience,
  start: Date,
  end: Date,
): Promise<UnifiedSalesReport | null> {
  const { data, error } = await supabase.rpc('get_unified_sales_report', {
    p_user_id: userId,
    p_start: start.toISOString(),
    p_end: end.toISOString(),
    p_location_ids: locationId ? [locationId] : null,
  })
  if (error) console.warn("[Reports] The backend's totals could not be read:", error)
  return [data].flat()[0] ?? null
}
