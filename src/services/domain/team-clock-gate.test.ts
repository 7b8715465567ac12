import { aMember, aRole, theOwner } from '@test/team'

import { preferAvailableTeamMembers, resolveStickyHasTeamMembers } from './team-clock-gate'
import { getClockGateDecision, isBusinessOwnerTeamMember } from './team-owner'

test.each([
  { why: 'the account’s own member', member: theOwner({ job_role: aRole() }), isOwner: true },
  { why: 'by the joined role', member: aMember({ job_role: aRole({ name: ' OWNER ' }) }), isOwner: true },
  { why: 'by the role that is passed', member: aMember(), role: { name: 'Owner' }, isOwner: true },
  { why: 'a cashier', member: aMember({ job_role: aRole() }), isOwner: false },
  { why: 'two missing accounts are not one', member: { user_id: '', business_owner_id: '' }, isOwner: false },
  { why: 'nobody', member: null, isOwner: false },
])('the business owner: $why', ({ member, role, isOwner }) =>
  expect(isBusinessOwnerTeamMember(member, role)).toBe(isOwner),
)

const ada = aMember()
const gone = aMember({ is_active: false })
const fromSqlite = { ...aMember(), is_active: 1 as unknown as boolean }

test.each([
  { why: 'only the owner', members: [theOwner()], hasActiveSession: false, decision: [false, false, 0, 1] },
  { why: 'only who has left', members: [gone], hasActiveSession: false, decision: [false, false, 0, 0] },
  {
    why: 'a member',
    members: [theOwner(), ada, gone],
    hasActiveSession: false,
    decision: [true, true, 1, 2],
  },
  { why: 'a member at work', members: [fromSqlite], hasActiveSession: true, decision: [true, false, 1, 1] },
])('a clock-in is needed: $why', ({ members, hasActiveSession, decision }) =>
  expect(Object.values(getClockGateDecision(members, hasActiveSession))).toEqual(decision),
)

test.each([
  { why: 'a check found members', fetched: true, is: true },
  { why: 'an earlier one did', previous: true, is: true },
  { why: 'the device knows of one', local: [ada], is: true },
  { why: 'nobody ever saw one', local: [theOwner()], is: false },
])('a closed gate stays closed: $why', ({ fetched = false, previous = false, local, is }) => {
  const lists = { fetchedHasTeamMembers: fetched, previousHasTeamMembers: previous, localMembers: local }
  expect(resolveStickyHasTeamMembers({ ...lists, fetchSucceeded: true })).toBe(is)
  expect(resolveStickyHasTeamMembers({ ...lists, fetchSucceeded: false })).toBe(is)
})

const alone = [theOwner()]
const staffed = [ada]

test.each([
  { primary: alone, fallback: staffed, preferred: staffed },
  { primary: staffed, fallback: [...staffed], preferred: staffed },
  { primary: alone, fallback: [], preferred: alone },
  { primary: null, fallback: alone, preferred: [] },
])('the list with members beside the owner is preferred (%#)', ({ primary, fallback, preferred }) =>
  expect(preferAvailableTeamMembers(primary, fallback)).toEqual(preferred),
)
