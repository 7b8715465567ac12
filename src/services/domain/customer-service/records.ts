import type { Database } from '@/types/database'

type CustomerTable = Database['public']['Tables']['customers']

export type CustomerRow = CustomerTable['Row']

export type CustomerFields = Omit<
  CustomerTable['Insert'],
  'user_id' | 'location_id' | 'created_at' | 'updated_at'
>

/** The backend works out visits, spending and last visit from the customer's payments. */
export interface Customer extends CustomerRow {
  last_visit_date?: string | null
}

export type CustomerName = Pick<CustomerRow, 'first_name' | 'last_name'>

export const initials = ({ first_name, last_name }: CustomerName): string =>
  [first_name, last_name]
    .map((name) => [...(name ?? '')][0] ?? '')
    .join('')
    .toUpperCase()

/** This device stores the flag as 0 or 1. */
export const fromLocalRow = (row: CustomerRow): CustomerRow => ({
  ...row,
  subscribe_to_marketing: Boolean(row.subscribe_to_marketing),
})
