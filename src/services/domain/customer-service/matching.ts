import { anyContains, quoted } from '@/services/domain/shared/filter-values'

import { ANY_CODE, COUNTRY_CODES, WHOLE_WITH_CODE } from './phone-numbers'
import type { CustomerRow } from './records'

const SEARCHED_COLUMNS = ['first_name', 'last_name', 'email', 'phone_number'] as const

type Searched = Pick<CustomerRow, (typeof SEARCHED_COLUMNS)[number]>

/** Those that are understood without a sign before them. */
const FREQUENT_CODE = `(${COUNTRY_CODES.map(({ code }) => code.slice(1)).join('|')})`
/** A country code and the 0 before a local number: they say nothing about whose number it is. */
const PREFIX = `^[^0-9]*((([+]|00)${ANY_CODE}|${FREQUENT_CODE})[^0-9]*)?0?[^0-9]*`

/**
 * A pattern for the stored numbers that have these digits, however either is grouped. It is read by the backend as well
 * as here, so it holds only what both understand. Null for what is no number.
 */
function phonePattern(typed: string): string | null {
  if (!/^[\d\s+().\-/]*$/.test(typed)) return null
  const digits = typed.replace(/\D/g, '')
  const code = /^\s*(\+|00)/.test(typed) ? ANY_CODE : digits.length >= WHOLE_WITH_CODE && FREQUENT_CODE
  const local = (code ? digits.replace(new RegExp(`^(00)?${code}`), '') : digits).replace(/^0/, '')
  if (!local) return null
  const spread = [...local].join('[^0-9]*')
  return local === digits ? spread : PREFIX + spread
}

/** What a customer must have, each somewhere: the words of a name in any order, or the whole of a number. */
function partsOf(search: string): { text: string; phone: string | null }[] {
  const text = search.trim()
  const phone = phonePattern(text)
  if (phone) return [{ text, phone }]
  return text.split(/\s+/).map((word) => ({ text: word, phone: phonePattern(word) }))
}

/** For one `.or()` each. */
export const searchConditions = (search: string): string[] =>
  partsOf(search).map(({ text, phone }) =>
    [anyContains(SEARCHED_COLUMNS, text), ...(phone ? [`phone_number.match.${quoted(phone)}`] : [])].join(),
  )

/** The same rule for customers who are at hand. */
export function matchingCustomers<Customer extends Searched>(
  customers: readonly Customer[],
  search: string,
): Customer[] {
  const parts = partsOf(search.toLowerCase()).map(({ text, phone }) => ({
    text,
    phone: phone ? new RegExp(phone) : null,
  }))
  return customers.filter((customer) =>
    parts.every(
      ({ text, phone }) =>
        !text ||
        SEARCHED_COLUMNS.some((column) => customer[column]?.toLowerCase().includes(text)) ||
        phone?.test(customer.phone_number ?? ''),
    ),
  )
}
