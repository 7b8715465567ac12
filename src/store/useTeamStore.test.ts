/*
 * Sets up states of the team store and checks three things: whether the register is locked, what
 * the operator may do, and what is left after a restart. Most cases merge a few fields into the
 * one shared store and then ask its queries, so the data is cleared after each test to keep cases
 * apart. The restart cases instead put a text copy into the persisted storage and let the store
 * read it back.
 */
import { persistedStoreStorage } from '@/services/platform/kv-storage'

import { aMember, aRole, aSession, theOwner } from '@test/team'

import { useTeamStore } from './useTeamStore'

/**
 * This is the getter, not a state: each update makes a new state object, so store() has to be
 * called again after a change.
 */
const store = useTeamStore.getState
/**
 * May read and update in pos but has no right to charge, so the answers below can tell selling
 * from charging.
 */
const manager = aRole({ name: 'Manager', level: 80, permissions: { pos: { read: true, update: true } } })
const ada = aMember({ job_role_id: manager.id })
const session = aSession({ team_member_id: ada.id })

/** Staff work here, and somebody entered a PIN. */
const open = { clockGateHasTeamMembers: true, sessionReadiness: 'ready', teamPinValidated: true } as const
/**
 * Meets every condition of the gate at once; the locked cases each take one of them away.
 */
const atWork = { ...open, currentTeamMember: ada, currentSession: session, jobRoles: [manager] }

afterEach(() => store().clearTeamData())

// The empty state still starts with the session 'restoring', yet it is open, because without team
// members the gate looks at nothing else.
test.each([
  { why: 'nobody but the owner works here', state: {}, locked: false },
  { why: 'a member is clocked in', state: atWork, locked: false },
  {
    why: 'the session is being looked up',
    state: { ...atWork, sessionReadiness: 'restoring' },
    locked: true,
  },
  { why: 'no PIN since the last lock', state: { ...atWork, teamPinValidated: false }, locked: true },
  { why: 'nobody signed in', state: open, locked: true },
  {
    why: 'clocked out elsewhere',
    state: { ...atWork, currentSession: { ...session, is_active: false } },
    locked: true,
  },
  { why: 'the owner needs no clock-in', state: { ...open, currentTeamMember: theOwner() }, locked: false },
] as const)('the register is locked: $locked, $why', ({ state, locked }) => {
  // Merges into the state and bypasses the setters, so is_active arrives here exactly as the case
  // gives it.
  useTeamStore.setState(state)
  expect(store().isClockGateLocked()).toBe(locked)
})

/** Each question with its answer, to compare operators at one glance. */
const answers = () => ({
  key: store().getCurrentRoleKey(),
  isOwner: store().isOwner(),
  ownerMode: store().isBusinessOwnerMode(),
  sells: store().hasPermission('pos', 'update'),
  charges: store().canChargeCart(),
  endsDay: store().canEndDay(),
  seesAll: store().canAccessAllData(),
  counted: store().getEffectiveTeamMember()?.id ?? null,
  session: store().getEffectiveSession()?.id ?? null,
})
/**
 * The answers of full access; a case spreads this first and then overrides single fields, as the
 * later key wins.
 */
const everything = {
  isOwner: true,
  ownerMode: true,
  sells: true,
  charges: true,
  endsDay: true,
  seesAll: true,
}
const nothing = {
  isOwner: false,
  ownerMode: false,
  sells: false,
  charges: false,
  endsDay: false,
  seesAll: false,
}
/**
 * Holds for the owner as well as for a locked register: in both cases no member is credited.
 */
const nobody = { counted: null, session: null }

// With the PIN gone, the manager's sells turns false because hasPermission asks the gate first,
// while key, endsDay and seesAll still come from the role. The owner by PIN has a session in the
// state, but the effective one is null.
test.each([
  { why: 'the owner alone', state: {}, gives: { key: 'owner', ...everything, ...nobody } },
  { why: 'nobody yet', state: open, gives: { key: 'staff', ...nothing, ...nobody } },
  {
    why: 'the owner by PIN',
    state: { ...open, currentTeamMember: theOwner(), currentSession: session },
    gives: { key: 'owner', ...everything, ...nobody },
  },
  {
    why: 'a manager whose role may not charge',
    state: atWork,
    gives: {
      key: 'manager',
      ...nothing,
      sells: true,
      endsDay: true,
      seesAll: true,
      counted: ada.id,
      session: session.id,
    },
  },
  {
    why: 'the same one after an idle lock keeps the rank but may do nothing',
    state: { ...atWork, teamPinValidated: false },
    gives: { key: 'manager', ...nothing, endsDay: true, seesAll: true, ...nobody },
  },
  {
    why: 'a member whose role is not in the list has the joined one',
    state: {
      ...atWork,
      jobRoles: [],
      currentTeamMember: { ...ada, job_role: aRole({ permissions: { '*': true } }) },
    },
    gives: {
      key: 'cashier',
      ...everything,
      isOwner: false,
      ownerMode: false,
      counted: ada.id,
      session: session.id,
    },
  },
  {
    why: 'a member without any role',
    state: { ...atWork, jobRoles: [] },
    gives: { key: 'custom', ...nothing, counted: ada.id, session: session.id },
  },
])('what the operator may do: $why', ({ state, gives }) => {
  useTeamStore.setState(state)
  expect(answers()).toEqual(gives)
})

// Permissions are remembered by the identity of member and role, so each step passes a new object,
// which forces a new calculation.
test('permissions follow a change of the role at once', () => {
  useTeamStore.setState(atWork)
  expect(store().canDeleteTicketItems()).toBe(false)
  store().setJobRoles([{ ...manager, permissions: { pos: { delete: true } } }])
  expect(store().canDeleteTicketItems()).toBe(true)
  // The role still allows deleting; the member's own entry wins through its override_mode.
  store().setCurrentTeamMember({ ...ada, permissions: { override_mode: 'member', pos: { delete: false } } })
  expect(store().canDeleteTicketItems()).toBe(false)
})

// Both setters convert the flag on their own, so each value goes through both. The number 1 counts
// as active, the text '1' does not.
test.each([
  [true, true],
  [1, true],
  [0, false],
  ['1', false],
  [undefined, false],
])('a session whose is_active is %p counts as active: %p', (is_active, isActive) => {
  store().setCurrentSession({ ...session, is_active: is_active as boolean })
  expect(store().isClockedIn()).toBe(isActive)
  store().setActiveTeamContext({ ...session, is_active: is_active as boolean }, ada)
  expect(store().currentSession?.is_active).toBe(isActive)
})

const restart = async (copy: string) => {
  // Replaces the whole state, which works because the initial state includes the actions too. The
  // reset is itself written to storage, so the copy must be stored after it and before
  // rehydrating.
  useTeamStore.setState(useTeamStore.getInitialState(), true)
  await persistedStoreStorage.setItem('team-store', copy)
  await useTeamStore.persist.rehydrate()
}

test('a restart remembers that the gate is closed, and no person or PIN', async () => {
  const lastSynced = new Date('2025-03-01T08:00:00.000Z')
  useTeamStore.setState({ ...atWork, teamMembers: [ada], lastSynced })
  const copy = (await persistedStoreStorage.getItem('team-store'))!
  // Searching the raw text also covers the session, which carries the same id as team_member_id.
  expect(copy).not.toContain(ada.id)
  await restart(copy)
  expect(store()).toMatchObject({ lastSynced, clockGateHasTeamMembers: true, currentTeamMember: null })
  // Locked because the flag came back while the session is 'restoring' again.
  expect(store().isClockGateLocked()).toBe(true)
})

// Version 1 differs from the store's version 2 and so passes through migrate. The text "true" is
// not the boolean, so the flag becomes false.
test.each([
  {
    why: 'of an earlier version',
    state: { clockGateHasTeamMembers: true, lastSynced: '', teamMembers: [ada] },
    version: 1,
    flag: true,
  },
  { why: 'with the text "true"', state: { clockGateHasTeamMembers: 'true' }, version: 2, flag: false },
])('a stored copy $why', async ({ state, version, flag }) => {
  await restart(JSON.stringify({ state, version }))
  expect(store()).toMatchObject({ clockGateHasTeamMembers: flag, lastSynced: null, teamMembers: [] })
})
