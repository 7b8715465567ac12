import { type CustomerName, type CustomerRow, initials } from '@/services/domain/customer-service/records'
import { fullName } from '@/utils/names'

type Contact = Pick<CustomerRow, 'phone_number' | 'email'>

export const getCustomerFullName = (customer: CustomerName): string =>
  fullName(customer.first_name, customer.last_name) || 'Unnamed Customer'

export const getCustomerInitials = (customer: CustomerName): string => initials(customer) || 'C'

export const contactLine = ({ phone_number, email }: Contact): string =>
  [phone_number, email].filter(Boolean).join(' | ')

/** Below "no match". A regular who is not among the copies would get a second card, and the points would be on two. */
export const searchedOnly = (isOnline: boolean): string | undefined =>
  isOnline
    ? undefined
    : 'You are offline: only customers whom this register has listed before can be found. Others may have a card.'
