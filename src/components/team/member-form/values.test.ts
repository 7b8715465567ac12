/*
 * Checks the rules behind the member form in three tables: the problem that `validateForm` names
 * first, the role that a new member starts with, and the PIN that stands after a key.
 */
import '@test/register-settings'

import { createInitialFormData, findDefaultRole, typePin, validateForm } from './values'

/**
 * Passes as it is, so a row shows what its own change does. The leading zero counts, as a PIN is
 * text.
 */
const valid = { ...createInitialFormData(), preferred_name: 'Ada', pin_code: '0123' }

test.each([
  { why: 'a name and a PIN are enough', typed: {}, problem: null },
  { why: 'the name comes first', typed: { preferred_name: ' ', pin_code: '' }, problem: 'name is required' },
  { why: 'no PIN', typed: { pin_code: '', email: 'x' }, problem: 'PIN code is required.' },
  { why: 'a short PIN', typed: { pin_code: '123' }, problem: 'exactly 4 digits' },
  { why: 'the reserved PIN', typed: { pin_code: '9990' }, problem: 'reserved for the business owner' },
  { why: 'the owner may hold it', typed: { pin_code: '9990' }, isOwner: true, problem: null },
  { why: 'a PIN that the device does not know', typed: { pin_code: undefined }, problem: null },
  { why: 'an address without a dot', typed: { email: 'ada@shop' }, problem: 'valid email' },
  { why: 'a space after the address', typed: { email: 'ada@shop.tz ' }, problem: 'valid email' },
])('validateForm: $why', ({ typed, isOwner = false, problem }) => {
  // A null must match exactly; a text only has to occur in the message.
  expect(validateForm({ ...valid, ...typed }, isOwner)).toEqual(problem && expect.stringContaining(problem))
})

// The whole name has to match, in whatever case. The space in " Sales" is not trimmed, so that one
// is not found.
test.each([
  { names: ['Manager', 'SALES', 'Sales Associate'], found: 'SALES' },
  { names: ['Staff', ' Sales'], found: undefined },
])('of $names a new member gets $found', ({ names, found }) => {
  expect(findDefaultRole(names.map((name) => ({ name })))?.name).toBe(found)
})

// From "3333" to "33733" one digit was added and the first difference is at index 2, so the new
// PIN starts with the "7" there. "73518" differs nowhere within the old four digits, so the added
// one is the last, "8".
test.each([
  { why: 'letters and signs vanish', previous: '73', typed: '73x-5', pin: '735' },
  { why: 'a pasted one ends with its fourth digit', previous: '', typed: '73519', pin: '7351' },
  { why: 'another one takes its place', previous: '3333', typed: '7351', pin: '7351' },
  { why: 'a digit erased', previous: '7351', typed: '731', pin: '731' },
  { why: 'a key after a whole PIN begins a new one', previous: '7351', typed: '73518', pin: '8' },
  { why: 'and so it does with the caret between equal digits', previous: '3333', typed: '33733', pin: '7' },
  { why: 'and before all', previous: '7351', typed: '87351', pin: '8' },
])('typePin: $why', ({ previous, typed, pin }) => {
  expect(typePin(typed, previous)).toBe(pin)
})
