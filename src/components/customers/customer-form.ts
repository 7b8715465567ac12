/**
 * Describes the four text fields of a customer, their empty start, and a check that returns one
 * message for each broken rule, or an empty list when nothing stands against saving.
 */
export interface CustomerForm {
  firstName: string
  lastName: string
  phone: string
  email: string
}

export const EMPTY_FORM: CustomerForm = { firstName: '', lastName: '', phone: '', email: '' }

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

/** What keeps the customer from being saved. */
export const problemsOf = ({ firstName, lastName, phone, email }: CustomerForm): string[] => [
  ...(firstName.trim() ? [] : ['First name is required']),
  ...(lastName.trim() ? [] : ['Last name is required']),
  ...(email && !EMAIL.test(email) ? ['Invalid email format'] : []),
  ...(phone || email ? [] : ['Either phone number or email is required']),
]
