import { getDisplayName } from './display-name'

const neema = { preferred_name: 'Neema J.' }

test.each([
  { why: 'clocked in', member: neema, is_active: true, username: 'Asha Mwakalinga', name: 'Neema J.' },
  { why: 'clocked out', member: neema, is_active: false, username: 'Asha Mwakalinga', name: 'Asha' },
  { why: 'the owner', member: null, is_active: true, username: 'Asha Mwakalinga', name: 'Asha' },
  { why: 'no name', member: null, is_active: false, username: '', name: 'Register' },
])('who is at the register: $why', ({ member, is_active, username, name }) => {
  expect(getDisplayName(member, { is_active }, username)).toBe(name)
})
