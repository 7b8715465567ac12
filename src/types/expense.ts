import type { Database } from './database'

type Tables = Database['public']['Tables']

/** Whose a row is: the service adds these. */
type Scope = 'profile_id' | 'location_id' | 'user_id'

export type Vendor = Tables['pos_vendors']['Row']
/** Its id is drawn when the form opens: saved again after a lost answer, it is the same vendor. */
export type NewVendor = Omit<Tables['pos_vendors']['Insert'], Scope>
export type VendorChanges = Partial<Omit<NewVendor, 'id'>>

/** A bill starts as "outstanding". From then on the backend moves its status, and its `paid_amount`. */
export type ExpenseStatus = 'outstanding' | 'partial' | 'paid' | 'overdue' | 'draft'

/** A bill. `due_date` is a calendar day, "YYYY-MM-DD". */
export type Expense = Tables['pos_expenses']['Row'] & { vendor: Vendor | null }
export type ExpenseChanges = Omit<Tables['pos_expenses']['Update'], 'id' | 'paid_amount' | 'status' | Scope>
export type NewExpense = ExpenseChanges &
  Pick<Expense, 'vendor_id' | 'amount'> & {
    /** Drawn when the form opens: saved again after a lost answer, it is the same bill. */
    id?: string
    status?: ExpenseStatus
  }

export type ExpensePayment = Tables['pos_expense_payments']['Row']

export interface NewExpensePayment {
  /** Drawn when the form or the question opens: however often it is sent, the payment counts once. */
  id: string
  expense_id: string
  amount: number
  /** What the payer saw as paid: the backend refuses the payment when somebody else has paid meanwhile. */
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
