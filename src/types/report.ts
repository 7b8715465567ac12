import type { Database } from './database'
import type { Expense } from './expense'

type Tables = Database['public']['Tables']
type Columns<Table extends keyof Tables, Name extends keyof Tables[Table]['Row']> = Pick<
  Tables[Table]['Row'],
  Name
>

// What is asked for

export type ReportTab = 'sales' | 'expenses'

export type SalesScopeType = 'all' | 'teamMember' | 'category' | 'department'

export type ReportPreset = 'today' | 'yesterday' | '7d' | 'last-month' | '3m' | 'this-year' | 'last-year'

interface ReportChoices {
  isAllDay: boolean
  /** "HH:MM" on the first day. */
  startTime?: string
  /** "HH:MM" on the last day. */
  endTime?: string
  /** Only shown. It does not change any figure. */
  deviceFilter: 'all' | 'thisDevice'
  salesScopeType: SalesScopeType
  salesScopeId?: string
  salesScopeLabel?: string
}

/** Days of this device's calendar, first and last included. Replace the whole object to change it. */
export interface ReportFilter extends ReportChoices {
  /** The title. */
  value: string
  startDate: Date
  endDate: Date
}

/** What the filter editor hands back. The days are "YYYY-MM-DD". */
export interface CustomReportSelection extends ReportChoices {
  preset?: ReportPreset | 'custom'
  startDate: string
  endDate: string
  title?: string
}

export interface ReportScopeOption {
  id: string
  label: string
}

/** Which rows a report covers. */
export interface ReportAudience {
  userId: string
  /** Null: every location. */
  locationId: string | null
  /** Missing when there is only one location. */
  locationName?: string
  /** Set for a member who only sees their own sales, without invoices and expenses. */
  onlyMemberId: string | null
  cutoff: string
  timezone: string
}

// What is read

export type ReportPayment = Columns<
  'payments',
  | 'id'
  | 'amount'
  | 'discount_amount'
  | 'payment_method'
  | 'api_source'
  | 'payment_status'
  | 'customer_id'
  | 'team_member_id'
  | 'location_id'
  | 'created_at'
> & { parts: Columns<'payment_parts', 'payment_method' | 'network_name' | 'amount'>[] }

/** A line of a sale or an invoice. Its own fields count when the catalog does not have the item. */
export interface ReportLine {
  id: string
  payment_id: number | string
  variation_id?: string | null
  item_id?: string | null
  quantity: number
  /** After the line's own discount, before the cart's. */
  total_price: number
  discount_amount?: number
  tax_amount?: number
  item?: { name: string }
  item_name?: string
  name?: string
  variation_name?: string
  category_id?: string
  category_name?: string
  department_id?: string
  department_name?: string
}

export type ReportSale = ReportPayment & { lines: ReportLine[] }

export type InvoicePayment = Columns<'invoice_payments', 'id' | 'amount' | 'payment_date' | 'created_at'> & {
  invoice: Columns<'invoices', 'total_amount' | 'discount_amount' | 'tax_amount'> | null
  invoice_items: Columns<'invoice_items', 'id' | 'name' | 'quantity' | 'total_price'>[]
}

export type ReportTeamMember = Columns<
  'team_members',
  'id' | 'preferred_name' | 'last_name' | 'user_id' | 'business_owner_id' | 'location_id'
>

export type ReportExpense = Pick<Expense, 'amount' | 'paid_amount' | 'status' | 'created_at' | 'category'>

export type ItemsById = ReadonlyMap<string, Columns<'pos_items', 'name' | 'category_id' | 'department_id'>>
export type ReportVariation = Columns<'pos_variations', 'name' | 'item_id' | 'is_default'> & {
  cost_price?: number | null
  /** Earlier costs, the oldest first. */
  past_costs?: { cost: number; until: string }[] | null
}
export type VariationsById = ReadonlyMap<string, ReportVariation>
export type NamesById = ReadonlyMap<string, string>

export interface ReportCatalog {
  items: ItemsById
  variations: VariationsById
  categoryNames: NamesById
  /** From each subcategory to its category. */
  categoryParents: ReadonlyMap<string, string | null>
  departmentNames: NamesById
  /** The categories and departments of other locations. */
  elsewhere: ReadonlySet<string>
}

/** Everything that a report reads besides the sales. */
export interface ReportRows extends ReportCatalog {
  customerNames: NamesById
  teamMembers: ReportTeamMember[]
  invoicePayments: InvoicePayment[]
  /** All expenses of the location, whatever their dates. */
  expenses: ReportExpense[]
}

/** The backend's own totals of a period. */
export type UnifiedSalesReport =
  Database['public']['Functions']['get_unified_sales_report']['Returns'][number]

// What comes out. Nothing is rounded.

export interface SalesTotals {
  grossSales: number
  netSales: number
  salesCount: number
  /** Discounts on lines, carts and invoices, and items given for free. */
  discounts: number
  complimentary: number
  taxes: number
  /** 0 for a member who only sees their own sales. */
  cogs: number
}

export interface SalesReportSummary extends SalesTotals {
  averageSale: number
  /** Only for all sales together. Expenses cannot be divided among parts of them. */
  netProfit?: number
  /** Percent; NaN when there is nothing to compare with. */
  netProfitChange?: number
}

export interface CustomerSalesRow {
  name: string
  amount: number
}

export interface RankedSalesRow extends CustomerSalesRow {
  /** The sum of quantities. */
  count: number
}

export interface SoldItemRow {
  id: string
  name: string
  quantity: number
  totalSales: number
}

export interface TeamMemberSalesRow {
  /** The member's, or "unassigned". */
  id: string
  name: string
  salesCount: number
  totalSales: number
  averageSale: number
}

export interface ChartPoint {
  label: string
  value: number
}

export type ChartPeriod = '1D' | 'custom'

export interface ExpenseReportSummary {
  totalExpenses: number
  paidExpenses: number
  /** Still owed on outstanding and partly paid bills. */
  outstandingExpenses: number
  overdueExpenses: number
  /** Still owed on partly paid bills. */
  partialPaidExpenses: number
  unpaidExpenses: number
  expenseCount: number
  previousTotalExpenses: number
  previousPaidExpenses: number
  /** Overdue bills included. */
  previousOutstandingExpenses: number
  previousExpenseCount: number
  totalExpensesChange: number
  paidExpensesChange: number
  outstandingExpensesChange: number
  expenseCountChange: number
}

export interface ExpenseCategoryRow {
  category: string
  categoryName: string
  amount: number
  count: number
  icon: string
}

/** One section of an exported file. In a table, the first row holds the titles of the columns. */
export interface ReportSheet {
  name: string
  rows: (string | number | Date | null | undefined)[][]
  /** Which numbers are counts: columns by their title, lines by their first cell. All others are amounts. */
  counts?: readonly string[]
}

/** One report, as it is drawn, exported and printed. */
export interface ReportFigures {
  /** The filter of these figures. While a new filter is loading, this is still the one before. */
  filter: ReportFilter
  locationName?: string
  summary: SalesReportSummary
  countedPayments: ReportPayment[]
  /** The line totals of the counted payments. */
  itemGross: number
  netSalesByProvider: Record<string, number>
  topItems: RankedSalesRow[]
  topCategories: RankedSalesRow[]
  topCustomers: CustomerSalesRow[]
  allSoldItems: SoldItemRow[]
  departmentSales: SoldItemRow[]
  teamMemberSales: TeamMemberSalesRow[]
  netSalesChart: ChartPoint[]
  expenseSummary: ExpenseReportSummary
  expensesByCategory: ExpenseCategoryRow[]
  /** Which sales of the period these figures lack: a text to show with them. */
  coverageNote: string | null
}
