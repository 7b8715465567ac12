/*
 * Runs canApprove against a fixed role list, for members who bring their role along or only its
 * id.
 */
import '@test/register-settings'

import { aMember, aRole, theOwner } from '@test/team'
import { canApprove } from './approver'

/**
 * " Manager " passes by its trimmed name despite level 10; Supervisor passes by standing at
 * exactly 80, where 79 fails.
 */
const roles = [aRole({ name: ' Manager ', level: 10 }), aRole({ name: 'Supervisor', level: 80 })]

test.each([
  { who: 'the owner', member: theOwner(), may: true },
  { who: 'a manager, by the role list', member: aMember({ job_role_id: roles[0]!.id }), may: true },
  { who: 'who stands as high as a manager', member: aMember({ job_role_id: roles[1]!.id }), may: true },
  { who: 'a cashier', member: aMember({ job_role: aRole({ name: 'Cashier', level: 79 }) }), may: false },
  { who: 'a member whose role was deleted', member: aMember({ job_role_id: 'gone' }), may: false },
])('may $who approve: $may', ({ member, may }) => {
  expect(canApprove(member, roles)).toBe(may)
})
