import type { CustomerPurchase } from '@/services/domain/customer-service/activity'
import { type CustomerName, type CustomerRow, initials } from '@/services/domain/customer-service/records'
import { capitalized, fullName } from '@/utils/names'

type Contact = Pick<CustomerRow, 'phone_number' | 'email'>

export const getCustomerFullName = (customer: CustomerName): string =>
  fullName(customer.first_name, customer.last_name) || 'Unnamed Customer'

export const getCustomerInitials = (customer: CustomerName): string => initials(customer) || 'C'

export const contactLine = ({ phone_number, email }: Contact): string =>
  [phone_number, email].filter(Boolean).join(' | ')

export const methodNameOf = ({ payment_method }: CustomerPurchase): string =>
  capitalized(payment_method ?? 'Payment')

/** Shown below "no match". Otherwise a regular who is not on this device gets a second card, with points on both. */
export const searchedOnly = (isOnline: boolean): string | undefined =>
  isOnline
    ? undefined
    : 'You are offline: only customers whom this register has listed before can be found. Others may have a card.'
