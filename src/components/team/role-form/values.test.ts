import { createRoleFormData, toNewRole } from './values'

test.each([
  ['', 10],
  ['0', 10],
  ['high', 10],
  ['12', 12],
  ['-1.5', -1.5],
])('the level "%s" is saved as %d', (typed, level) => {
  const values = { ...createRoleFormData(), name: ' Runner ', description: ' ', level: typed }
  expect(toNewRole(values)).toMatchObject({ name: 'Runner', description: '', level })
})
