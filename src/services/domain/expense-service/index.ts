import type { PostgrestSingleResponse } from '@supabase/supabase-js'

import { readAll } from '@/services/domain/shared/backend-reads'
import { changeRecord } from '@/services/domain/shared/change-record'
import { supabase } from '@/services/platform/supabase'
import type {
  Expense,
  ExpenseCategoryInfo,
  ExpenseChanges,
  ExpensePayment,
  ExpenseStatus,
  ExpenseSummary,
  NewExpense,
  NewExpensePayment,
  NewVendor,
  Vendor,
  VendorChanges,
} from '@/types/expense'
import type { Edit } from '@/utils/changes'
import { RefusedError } from '@/utils/errors'
import { toCents } from '@/utils/money'

import { getExpenseCategoryInfo } from './categories'
import { summarize } from './figures'

const WITH_VENDOR = '*, vendor:pos_vendors(*)'
const UNIQUE_VIOLATION = '23505'
const PAID_MEANWHILE =
  'Not deleted: somebody else has recorded a payment of this bill meanwhile. Check the bill first.'

const vendors = () => supabase.from('pos_vendors')
const bills = () => supabase.from('pos_expenses')
const payments = () => supabase.from('pos_expense_payments')

const at = (profileId: string, locationId: string) => ({ profile_id: profileId, location_id: locationId })

async function ask<Data>(request: PromiseLike<PostgrestSingleResponse<Data>>): Promise<Data> {
  const answer = await request
  if (answer.error) throw answer.error
  return answer.data
}

/** Bills, their vendors and payments. They live on the backend alone: every failure is thrown as it came. */
export const expenseService = {
  async getExpenseCategories(): Promise<ExpenseCategoryInfo[]> {
    const rows = await ask(
      supabase
        .from('pos_expense_categories')
        .select('category_key, display_name, icon')
        .eq('is_active', true)
        .order('sort_order')
        .order('display_name'),
    )
    return rows.map(({ category_key: id, display_name: name }) => ({
      id,
      name,
      icon: getExpenseCategoryInfo(id).icon,
    }))
  },

  getVendors: (profileId: string, locationId: string): Promise<Vendor[]> =>
    readAll(() => vendors().select().match(at(profileId, locationId)).order('name')),

  getVendor: (id: string): Promise<Vendor> => ask(vendors().select().eq('id', id).single()),

  createVendor(fields: NewVendor, profileId: string, locationId: string, userId: string): Promise<Vendor> {
    const row = { ...fields, ...at(profileId, locationId), user_id: userId }
    return ask(vendors().upsert(row).select().single())
  },

  updateVendor: async (id: string, edit: Edit<VendorChanges>): Promise<Vendor> =>
    (await changeRecord('pos_vendors', id, edit)).record,

  /** The backend refuses it for a vendor with bills. */
  async deleteVendor(id: string): Promise<void> {
    await ask(vendors().delete().eq('id', id))
  },

  getExpenses(profileId: string, locationId: string, status?: ExpenseStatus | 'all'): Promise<Expense[]> {
    const filters = { ...at(profileId, locationId), ...(status && status !== 'all' && { status }) }
    return readAll(() => bills().select(WITH_VENDOR).match(filters).order('due_date'))
  },

  getExpense: (id: string): Promise<Expense> => ask(bills().select(WITH_VENDOR).eq('id', id).single()),

  /** The backend starts it as "outstanding". Sent again, it does not lose the status that it has by then. */
  createExpense(fields: NewExpense, profileId: string, locationId: string, userId: string): Promise<Expense> {
    const row = { ...fields, ...at(profileId, locationId), user_id: userId }
    return ask(bills().upsert(row).select(WITH_VENDOR).single())
  },

  async updateExpense(id: string, edit: Edit<ExpenseChanges>): Promise<Expense> {
    await changeRecord('pos_expenses', id, edit)
    return expenseService.getExpense(id)
  },

  /** Also deletes its payments. Refused when it was paid since the caller has read it. */
  async deleteExpense({ id, paid_amount }: Pick<Expense, 'id' | 'paid_amount'>): Promise<void> {
    const deleted = await ask(bills().delete().match({ id, paid_amount }).select('id'))
    if (deleted.length === 0 && (await ask(bills().select('id').eq('id', id))).length > 0)
      throw new RefusedError(PAID_MEANWHILE)
  },

  getExpensePayments: (expenseId: string): Promise<ExpensePayment[]> =>
    readAll(() =>
      payments().select().eq('expense_id', expenseId).order('payment_date', { ascending: false }),
    ),

  /** Sent again after a lost answer, it returns the payment of the first try. */
  async createExpensePayment(
    fields: NewExpensePayment,
    profileId: string,
    userId: string,
  ): Promise<ExpensePayment> {
    const row = { ...fields, profile_id: profileId, user_id: userId }
    const { data, error } = await payments().insert(row).select().single()
    if (!error) return data
    if (error.code !== UNIQUE_VIOLATION) throw error

    const stored = await ask(payments().select().eq('id', fields.id).single())
    if (toCents(stored.amount) === toCents(fields.amount)) return stored
    // Only the user can tell whether the new amount replaces the first or adds to it.
    const message = 'Your first try was recorded after all. Close this form and check the bill.'
    throw Object.assign(new Error(message), { code: error.code })
  },

  async getExpenseSummary(profileId: string, locationId: string): Promise<ExpenseSummary> {
    const scope = at(profileId, locationId)
    return summarize(await readAll(() => bills().select('id, amount, paid_amount, status').match(scope)))
  },

  async updateOverdueExpenses(): Promise<void> {
    await ask(supabase.rpc('update_overdue_expenses'))
  },
}
