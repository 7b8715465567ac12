import { type CustomerName, type CustomerRow, initials } from '@/services/domain/customer-service/records'
import { fullName } from '@/utils/names'

type Contact = Pick<CustomerRow, 'phone_number' | 'email'>

export const getCustomerFullName = (customer: CustomerName): string =>
  fullName(customer.first_name, customer.last_name) || 'Unnamed Customer'

export const getCustomerInitials = (customer: CustomerName): string => initials(customer) || 'C'

export const contactLine = ({ phone_number, email }: Contact): string =>
  [phone_number, email].filter(Boolean).join(' | ')

/** Blanks in the search count, unless it has nothing else. */
export function matchingCustomers<Customer extends CustomerName & Contact>(
  customers: Customer[],
  search: string,
): Customer[] {
  if (!search.trim()) return customers
  const wanted = search.toLowerCase()
  return customers.filter(
    (customer) =>
      fullName(customer.first_name, customer.last_name).toLowerCase().includes(wanted) ||
      customer.phone_number?.includes(search) ||
      customer.email?.toLowerCase().includes(wanted),
  )
}
