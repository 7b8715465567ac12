/*
 * Checks who may take a line off a ticket: by having no member at all, by ownership, by a
 * permission of one's own, or by the name or level of the role.
 */
import { aMember, aRole } from '@test/team'
import { mayRemoveTicketLine } from './ticket-line-removal'

const role = aRole({ name: 'Cashier', level: 50 })
/**
 * The threshold here is 75, so this role just passes and the next one, at 74, just fails. Manager
 * passes by its trimmed name despite level 10.
 */
const supervisor = aRole({ name: 'Supervisor', level: 75 })
const almost = aRole({ name: 'Senior cashier', level: 74 })
const manager = aRole({ name: ' Manager ', level: 10 })
const roles = [role, supervisor, almost, manager]

/**
 * A true lets the member through before any role is looked up.
 */
const pos = (allowed: boolean) => ({ override_mode: 'member', pos: { delete: allowed } })

test.each([
  { who: 'nobody in particular', member: null, may: true },
  { who: 'a cashier', member: aMember({ job_role_id: role.id }), may: false },
  { who: 'the owner', member: aMember({ job_role_id: role.id }), isOwner: true, may: true },
  { who: 'a trusted cashier', member: aMember({ job_role_id: role.id, permissions: pos(true) }), may: true },
  { who: 'a manager', member: aMember({ job_role_id: manager.id }), may: true },
  { who: 'a manager whose role came along', member: aMember({ job_role: manager }), may: true },
  { who: 'somebody of enough authority', member: aMember({ job_role_id: supervisor.id }), may: true },
  { who: 'somebody just below', member: aMember({ job_role_id: almost.id }), may: false },
])('$who takes a line off a ticket: $may', ({ member, isOwner = false, may }) => {
  expect(mayRemoveTicketLine(member, isOwner, roles)).toBe(may)
})
