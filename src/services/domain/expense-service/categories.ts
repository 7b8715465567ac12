import type { ExpenseCategoryInfo, ExpenseTypeOption } from '@/types/expense'

export const EXPENSE_CATEGORIES: readonly ExpenseCategoryInfo[] = [
  { id: 'advertising', name: 'Advertising', icon: '📣' },
  { id: 'equipment', name: 'Equipment', icon: '🧰' },
  { id: 'insurance', name: 'Insurance', icon: '🛡️' },
  { id: 'inventory', name: 'Inventory', icon: '📦' },
  { id: 'legal_professional', name: 'Legal & Professional', icon: '⚖️' },
  { id: 'maintenance', name: 'Maintenance', icon: '🛠️' },
  { id: 'marketing', name: 'Marketing', icon: '📢' },
  { id: 'office_supplies', name: 'Office Supplies', icon: '🗂️' },
  { id: 'rent', name: 'Rent', icon: '🏢' },
  { id: 'salaries_wages', name: 'Salaries & Wages', icon: '💼' },
  { id: 'software', name: 'Software', icon: '💻' },
  { id: 'travel', name: 'Travel', icon: '✈️' },
  { id: 'utilities', name: 'Utilities', icon: '⚡' },
  { id: 'other', name: 'Other', icon: '📋' },
]

const FALLBACK_ICON = '📋'

export const EXPENSE_TYPE_OPTIONS: readonly ExpenseTypeOption[] = [
  { id: 'opex', name: 'Operational Expenses', shortName: 'OPEX' },
  { id: 'capex', name: 'Capital Expenses', shortName: 'CAPEX' },
]

/** Ids of an older list of categories, which stored bills still carry. */
const LEGACY_IDS = new Map([
  ['advertisements', 'advertising'],
  ['advertisements_marketing', 'advertising'],
  ['business_credit', 'equipment'],
  ['business_credit_cards_loans', 'equipment'],
  ['freelancers', 'salaries_wages'],
  ['freelancers_staff', 'salaries_wages'],
  ['inventory_cost_of_goods_sold', 'inventory'],
  ['legal', 'legal_professional'],
  ['legal_professional_services', 'legal_professional'],
  ['rent_lease', 'rent'],
  ['supplies', 'office_supplies'],
])

/** The current key for an older id or a category's name; any other text stays, trimmed. */
export function normalizeExpenseCategoryId(stored?: string | null): string {
  const text = stored?.trim() ?? ''
  const key = LEGACY_IDS.get(text) ?? text
  return EXPENSE_CATEGORIES.find(({ name }) => name.toLowerCase() === key.toLowerCase())?.id ?? key
}

/** A category that is not built in is named by the stored text itself. */
export function getExpenseCategoryInfo(stored?: string | null): ExpenseCategoryInfo {
  const key = normalizeExpenseCategoryId(stored)
  const text = stored ?? ''
  return EXPENSE_CATEGORIES.find(({ id }) => id === key) ?? { id: text, name: text, icon: FALLBACK_ICON }
}

export const getExpenseTypeInfo = (stored?: string | null): ExpenseTypeOption | null =>
  EXPENSE_TYPE_OPTIONS.find(({ id }) => id === stored) ?? null
