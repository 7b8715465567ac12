/*
 * Converts between a stored customer and the values of the form, and holds the rules for those
 * values. `toCustomerForm` fills every gap with a default, and the type of the form's values is
 * derived from what it returns. `toCustomerFields` goes the other way without checking anything,
 * so the rules must have passed before it is called.
 */
import { isExists } from 'date-fns/isExists'

import { homeCountry } from '@/services/domain/customer-service/home-country'
import { joinPhone, splitPhone } from '@/services/domain/customer-service/phone-numbers'
import type { CustomerFields, CustomerRow } from '@/services/domain/customer-service/records'

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export function toCustomerForm(customer: Partial<CustomerRow> = {}) {
  // Supplies the dialling code for `splitPhone`, and the country's name when the customer has none
  // or an empty one.
  const home = homeCountry()
  // Splits `1990-05-07` into year, month and day. Text with any other number of parts leaves the
  // three boxes empty, while `storedBirthday` still carries it unchanged to the next save.
  const date = customer.birthday?.split('-')
  const [year = '', month = '', day = ''] = date?.length === 3 ? date : []
  return {
    firstName: customer.first_name ?? '',
    lastName: customer.last_name ?? '',
    ...splitPhone(customer.phone_number ?? '', home.dialling_code),
    email: customer.email ?? '',
    isSubscribed: customer.subscribe_to_marketing ?? false,
    country: customer.country || home.name,
    addressLine1: customer.address_line1 ?? '',
    addressLine2: customer.address_line2 ?? '',
    city: customer.city ?? '',
    region: customer.region ?? '',
    postalCode: customer.postal_code ?? '',
    company: customer.company ?? '',
    referenceId: customer.reference_id ?? '',
    year,
    month,
    day,
    storedBirthday: customer.birthday ?? null,
  }
}

export type CustomerFormValues = ReturnType<typeof toCustomerForm>

/**
 * One empty part is enough to count as no birthday. The year's rule then passes, and the stored
 * date is kept.
 */
const hasBirthday = ({ year, month, day }: CustomerFormValues) => Boolean(year && month && day)

/**
 * `isExists` counts months from 0, hence the minus one: 2/29/1992 exists, 2/29/1990 does not. The
 * length check stops `199`, which would otherwise pass as the year 199.
 */
const isDate = ({ year, month, day }: CustomerFormValues) =>
  year.length === 4 && isExists(Number(year), Number(month) - 1, Number(day))

/**
 * Builds a `validate` function that gives true or the message. `Boolean` matters because some
 * conditions return text, and react-hook-form takes a returned string for an error: a filled-in
 * first name would be shown as its own error message.
 */
const rule = (holds: (values: CustomerFormValues) => unknown, message: string) => ({
  validate: (_value: unknown, values: CustomerFormValues) => Boolean(holds(values)) || message,
})

/** By the field that shows the message. */
export const RULES = {
  firstName: rule(({ firstName }) => firstName.trim(), 'First name is required'),
  lastName: rule(({ lastName }) => lastName.trim(), 'Last name is required'),
  email: rule(({ email }) => !email || EMAIL.test(email), 'Invalid email format'),
  phone: rule(({ phone, email }) => phone.trim() || email, 'Either phone number or email is required'),
  year: rule((values) => !hasBirthday(values) || isDate(values), 'This date does not exist'),
}

/**
 * Blank text becomes null, so a city of one space is stored as no city.
 */
const orNone = (text: string) => text.trim() || null

/** An incomplete birthday leaves the stored one as it is. */
export const toCustomerFields = (values: CustomerFormValues): CustomerFields => ({
  first_name: values.firstName.trim(),
  last_name: values.lastName.trim(),
  phone_number: joinPhone(values.code, values.phone),
  email: orNone(values.email),
  subscribe_to_marketing: values.isSubscribed,
  country: orNone(values.country),
  address_line1: orNone(values.addressLine1),
  address_line2: orNone(values.addressLine2),
  city: orNone(values.city),
  region: orNone(values.region),
  postal_code: orNone(values.postalCode),
  company: orNone(values.company),
  reference_id: orNone(values.referenceId),
  birthday: hasBirthday(values)
    ? `${values.year}-${values.month.padStart(2, '0')}-${values.day.padStart(2, '0')}`
    : values.storedBirthday,
  appointment_notifications: 'none',
})
