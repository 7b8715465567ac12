export const COUNTRY_CODES = [
  { code: '+255', country: 'Tanzania' },
  { code: '+254', country: 'Kenya' },
  { code: '+256', country: 'Uganda' },
  { code: '+250', country: 'Rwanda' },
  { code: '+257', country: 'Burundi' },
  { code: '+260', country: 'Zambia' },
  { code: '+263', country: 'Zimbabwe' },
  { code: '+258', country: 'Mozambique' },
  { code: '+251', country: 'Ethiopia' },
  { code: '+249', country: 'Sudan' },
  { code: '+1', country: 'United States/Canada' },
  { code: '+44', country: 'United Kingdom' },
  { code: '+91', country: 'India' },
  { code: '+61', country: 'Australia' },
  { code: '+86', country: 'China' },
]

/** A pattern of the world's codes, of one, two and three digits. None begins another. */
export const ANY_CODE =
  '([17]|2[07]|3[0-469]|4[013-9]|5[1-8]|6[0-6]|8[1246]|9[0-58]|' +
  '(2[1-689]|3[578]|42|5[09]|6[7-9]|8[035789]|9[679])[0-9])'

const LEADING_CODE = new RegExp(`^[+](${ANY_CODE}|[0-9]{0,2})`)

/** A number with so many digits includes its country's code, even without a "+". */
export const WHOLE_WITH_CODE = 11

/** A stored number as a form shows it. */
export function splitPhone(stored: string, homeCode: string): { code: string; phone: string } {
  const code =
    COUNTRY_CODES.find((country) => stored.startsWith(country.code))?.code ??
    (/^\+\d+(?=\s)/.exec(stored) ?? LEADING_CODE.exec(stored))?.[0]
  return { code: code ?? homeCode, phone: stored.slice(code?.length).trimStart() }
}

export const joinPhone = (code: string, phone: string): string | null =>
  phone.trim() ? `${code} ${phone}`.trim() : null

/** A number of an address book counts as local unless it has a country's code. */
export function toInternational(written: string, homeCode: string): string | null {
  const number = written.replace(/[^\d+]/g, '').replace(/^00/, '+')
  if (!/\d/.test(number)) return null
  if (number.startsWith('+')) return number
  // An Indian mobile number may begin with 91 itself.
  const hasCode = number.length >= WHOLE_WITH_CODE && `+${number}`.startsWith(homeCode)
  return hasCode ? `+${number}` : homeCode + number.replace(/^0/, '')
}
