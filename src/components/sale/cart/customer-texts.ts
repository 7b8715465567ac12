import type { CartCustomer } from '@/types/cart'

type Name = Pick<CartCustomer, 'first_name' | 'last_name'>
type Contact = Pick<CartCustomer, 'phone_number' | 'email'>

export const fullName = ({ first_name, last_name }: Name): string => `${first_name} ${last_name ?? ''}`.trim()

export const customerInitials = (customer: Name): string =>
  fullName(customer)
    .split(' ')
    .map((word) => word.charAt(0))
    .join('')
    .slice(0, 2)
    .toUpperCase()

export const contactLine = ({ phone_number, email }: Contact): string =>
  `${phone_number ?? ''} ${phone_number && email ? '| ' : ''}${email ?? ''}`

/** Blanks in the search count, unless it has nothing else. */
export function searchCustomers<Customer extends Name & Contact>(
  customers: Customer[],
  search: string,
): Customer[] {
  if (!search.trim()) return customers
  const wanted = search.toLowerCase()
  return customers.filter(
    (customer) =>
      fullName(customer).toLowerCase().includes(wanted) ||
      customer.phone_number?.includes(search) ||
      customer.email?.toLowerCase().includes(wanted),
  )
}
