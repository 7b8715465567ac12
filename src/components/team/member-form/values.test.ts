import '@test/register-settings'

import { createInitialFormData, findDefaultRole, validateForm } from './values'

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
  expect(validateForm({ ...valid, ...typed }, isOwner)).toEqual(problem && expect.stringContaining(problem))
})

test.each([
  { names: ['Manager', 'SALES', 'Sales Associate'], found: 'SALES' },
  { names: ['Staff', ' Sales'], found: undefined },
])('of $names a new member gets $found', ({ names, found }) => {
  expect(findDefaultRole(names.map((name) => ({ name })))?.name).toBe(found)
})
