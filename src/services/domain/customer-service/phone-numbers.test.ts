/*
 * Covers two treatments of a written phone number. splitPhone and joinPhone keep the grouping and
 * a leading 0, while toInternational reduces the number to a plus sign and digits. Both give null
 * when no local digits are left.
 */
import { joinPhone, splitPhone, toInternational } from './phone-numbers'

test.each([
  ['+255 754 210 336', '+255 754 210 336'],
  ['+255754210336', '+255 754210336'],
  ['+255754 210 336', '+255 754 210 336'],
  ['+12025550123', '+1 2025550123'],
  ['+4915112345', '+49 15112345'],
  ['+971501234567', '+971 501234567'],
  ['+971 50 123', '+971 50 123'],
  ['0754210336', '+255 0754210336'],
  ['+255', null],
  ['  ', null],
])('"%s" is saved again as %s', (stored, saved) => {
  const { code, phone } = splitPhone(stored)
  expect(joinPhone(code, phone)).toBe(saved)
})

test.each([
  ['0754 210-336', '+255754210336'],
  ['(255) 754210336', '+255754210336'],
  ['754210336', '+255754210336'],
  ['+254 722 915', '+254722915'],
  ['00255754210336', '+255754210336'],
  ['', null],
  ['+', null],
])('"%s" of an address book is %s', (written, stored) => {
  // Called without a country code, it puts 255 before a local number.
  expect(toInternational(written)).toBe(stored)
})
