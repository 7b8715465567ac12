import type { Database } from './database'

type Tables = Database['public']['Tables']

/** The owner of a row. The service adds these fields. */
type Scope = 'profile_id' | 'location_id' | 'user_id'

export type Vendor = Tables['pos_vendors']['Row']
/** The form makes its id when it opens. Saved again after a lost answer, it is the same vendor. */
export type NewVendor = Omit<Tables['pos_vendors']['Insert'], Scope>
export type VendorChanges = Partial<Omit<NewVendor, 'id'>>

/** A bill starts as "outstanding". The backend then changes its status and `paid_amount`. */
export type ExpenseStatus = 'outstanding' | 'partial' | 'paid' | 'overdue' | 'draft'

/** A bill. `due_date` is a calendar day, "YYYY-MM-DD". */
export type Expense = Tables['pos_expenses']['Row'] & { vendor: Vendor | null }
export type ExpenseChanges = Omit<Tables['pos_expenses']['Update'], 'id' | 'paid_amount' | 'status' | Scope>
export type NewExpense = ExpenseChanges &
  Pick<Expense, 'vendor_id' | 'amount'> & {
    /** Made when the form opens. Saved again after a lost answer, it is the same bill. */
    id?: string
    status?: ExpenseStatus
  }

export type ExpensePayment = Tables['pos_expense_payments']['Row']

export interface NewExpensePayment {
  /** Made when the form or question opens. However often the payment is sent, it counts once. */
  id: string
  expense_id: string
  amount: number
  /** The amount that the screen showed as paid. The backend refuses the payment when somebody else has paid since. */
  paid_before?: number
  payment_method: string
  notes?: string
}

export interface ExpenseSummary {
  total: number
  paid: number
  outstanding: number
  overdue: number
}

export interface ExpenseCategoryInfo {
  id: string
  name: string
  /** One emoji. */
  icon: string
}

export interface ExpenseTypeOption {
  id: 'opex' | 'capex'
  name: string
  shortName: string
}

export type ExpenseFilter = 'all' | 'outstanding' | 'paid' | 'overdue'
export type ExpenseSort = 'oldest' | 'newest' | 'amount'
