/*
 * Puts each search to both implementations, matchingCustomers in memory and filterCustomers on the
 * backend, and expects the same people from both. The same six people are stored once and serve
 * all cases, which only read them.
 */
import { signInNewOwner } from '@test/owner-session'

import { supabase } from '@/services/platform/supabase'

import { matchingCustomers } from './matching'
import { filterCustomers } from './search'

/**
 * The numbers are written in different ways on purpose: with a country code, with a leading 0,
 * grouped, or missing.
 */
const people = [
  { first_name: 'Neema', last_name: 'Joseph', phone_number: '+255 710002409' },
  { first_name: 'Omari', last_name: 'Juma Said', phone_number: '0754 210 336' },
  { first_name: 'Asha', last_name: null, phone_number: '+254722915004' },
  { first_name: 'Joseph', last_name: 'Neema', phone_number: '255713000111', email: 'jo@example.com' },
  { first_name: 'Ngozi', last_name: 'Eze', phone_number: '+2348031234567' },
  { first_name: 'Petro', last_name: 'Duka 55', phone_number: null },
]

beforeAll(async () => {
  await signInNewOwner()
  await supabase.from('customers').insert(people, { defaultToNull: true }).throwOnError()
})

// '0710002409' loses its 0 and must then start a number, after any country code: it finds '+255
// 710002409'. '010002409' leaves 10002409, which occurs there only after the 7, so it finds
// nobody. '2409' has no such prefix and may stand anywhere.
test.each([
  ['0710002409', ['Neema']],
  ['+255710002409', ['Neema']],
  ['255 710 002 409', ['Neema']],
  ['00255710002409', ['Neema']],
  ['710-002', ['Neema']],
  ['2409', ['Neema']],
  ['+255754210336', ['Omari']],
  ['754210336', ['Omari']],
  ['0722 915 004', ['Asha']],
  ['+254 722', ['Asha']],
  ['0713000111', ['Joseph']],
  ['0803 123', ['Ngozi']],
  ['+234 0803 123', ['Ngozi']],
  // The start of a number, not the middle of one.
  ['010002409', []],
  ['0710002408', []],
  ['neema joseph', ['Joseph', 'Neema']],
  ['  omari   said ', ['Omari']],
  ['Omari Juma Said', ['Omari']],
  ['omari joseph', []],
  ['petro 55', ['Petro']],
  ['joseph 0713', ['Joseph']],
  ['JO@EXAMPLE', ['Joseph']],
])('"%s" finds %j, here and on the backend', async (search, found) => {
  // Sorted, because the two sides need not return the same order; the expected lists are therefore
  // alphabetical.
  const names = (rows: { first_name: string }[]) => rows.map(({ first_name }) => first_name).sort()
  const all = people.map((person) => ({ email: null, ...person }))
  expect(names(matchingCustomers(all, search))).toEqual(found)
  expect(names(await filterCustomers({ search }))).toEqual(found)
})
