import { format } from 'date-fns/format'
import { parseISO } from 'date-fns/parseISO'

import type { Tone } from '@/components/ui/Label'
import type { Expense, ExpenseSort, Vendor } from '@/types/expense'
import { capitalized } from '@/utils/names'

const TONES: Record<string, Tone> = { paid: 'success', partial: 'warning', overdue: 'danger', draft: 'muted' }

export const statusOf = ({ status }: Expense) => ({
  label: capitalized(status),
  tone: TONES[status] ?? 'primary',
})

/** The status does not tell: an overdue bill may be paid in part, too. */
export const isPartlyPaid = ({ status, paid_amount }: Expense): boolean =>
  status !== 'paid' && Number(paid_amount) > 0

export const vendorNameOf = ({ vendor }: Expense): string => vendor?.name ?? ''

/** The same calendar day in every time zone. */
export const dueDayOf = ({ due_date }: Expense): string =>
  due_date ? format(parseISO(due_date), 'dd/MM/yyyy') : '—'

export const isPictureAddress = (address: string): boolean => /\.(png|jpe?g|webp|gif)$/i.test(address)

/** Keyboards put a blank behind a word that they complete. */
const matches = (search: string, texts: (string | null)[]) =>
  texts.some((text) => (text ?? '').toLowerCase().includes(search.trim().toLowerCase()))

const byDueDay = (one: Expense, other: Expense) => (one.due_date ?? '').localeCompare(other.due_date ?? '')

const ORDERS: Record<ExpenseSort, typeof byDueDay> = {
  oldest: byDueDay,
  newest: (one, other) => byDueDay(other, one),
  amount: (one, other) => other.amount - one.amount,
}

export const listBills = (bills: Expense[] = [], search: string, order: ExpenseSort): Expense[] =>
  bills.filter((bill) => matches(search, [vendorNameOf(bill), bill.bill_id])).sort(ORDERS[order])

export const listVendors = (vendors: Vendor[] = [], search: string): Vendor[] =>
  vendors.filter(({ name, email }) => matches(search, [name, email]))
