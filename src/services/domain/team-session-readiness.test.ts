/*
 * Runs ensureTeamSessionReady against the team store, the team service and the local tables, and
 * checks both what it returns and what it leaves behind. One owner and one hired member, Ada,
 * serve all tests, while the session, the member list and the gate's flag are built up anew in
 * each. The early tests cover look-ups that get an answer, the later ones a lost connection and
 * requests held open so that something else can happen in between.
 */
import { goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'
import { aMember, aRole, aSession, theOwner } from '@test/team'

import { safeExecuteQuery } from '@/services/platform/database/engine'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession, TeamMember } from '@/types/team'

import { teamService } from '@/services/domain/team-service'
import { ensureTeamSessionReady } from './team-session-readiness'

/**
 * The function itself, not its result: each store() reads the state of that moment, while a result
 * kept in a variable stays as it was.
 */
const store = useTeamStore.getState

let ada: TeamMember
let locationId: string

beforeAll(async () => {
  await signInNewOwner()
  openShop()
  ada = await teamService.createTeamMember({ preferred_name: 'Ada', pin_code: '1111', location_id: '' })
})
beforeEach(() => {
  // Some tests open another shop, so each one starts by going back to Ada's.
  locationId = openShop(ada.location_id!)
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
})
afterEach(async () => {
  await goOnline()
  for (const table of ['offline_clock_sessions', 'offline_team_members']) {
    await safeExecuteQuery(`DELETE FROM ${table}`)
  }
  teamService.clearCurrentSession()
  store().clearTeamData()
})

/** What a new process finds: an open session in the file, and nothing in memory. */
async function restartClockedIn(): Promise<ClockSession> {
  await teamService.getTeamMembers(locationId)
  const session = await teamService.clockIn(ada.id, 'Harbour', null, locationId)
  teamService.clearCurrentSession()
  return session
}

test('a restart finds the open session, and still asks for the PIN', async () => {
  const session = await restartClockedIn()
  // Not awaited yet: 'restoring' is set before the look-up first waits and becomes 'ready' when it
  // ends, so it can only be seen in between.
  const ready = ensureTeamSessionReady({ locationId })
  expect(store().sessionReadiness).toBe('restoring')
  expect(await ready).toMatchObject({
    hasTeamMembers: true,
    requiresClockIn: true,
    activeSession: { id: session.id },
  })
  expect(store()).toMatchObject({
    sessionReadiness: 'ready',
    currentSession: { id: session.id, is_active: true },
    currentTeamMember: { id: ada.id },
  })
  expect(store().isClockGateLocked()).toBe(true)

  // With a session found and the PIN validated the operator counts as identified, so
  // requiresClockIn is true && !true, which is false.
  store().setTeamPinValidated(true)
  expect(await ensureTeamSessionReady({ locationId, nonBlocking: true })).toMatchObject({
    requiresClockIn: false,
  })
})

test('a start with the session of somebody who is not on the list asks the backend nothing', async () => {
  const { id } = await restartClockedIn()
  // Set up after the clock-in, whose own requests must not count.
  const requests = jest.spyOn(globalThis, 'fetch')
  const found = await ensureTeamSessionReady({ locationId, teamMembers: [aMember()] })
  expect(found.activeSession).toMatchObject({ id })
  expect(requests).not.toHaveBeenCalled()
})

test('a look-up does not give the operator back a role that was taken away', async () => {
  await restartClockedIn()
  // The manager role, level 80, exists only in this list. The device's copy of Ada is read before
  // it, so the role key comes out as 'custom'.
  store().setTeamMembers([{ ...ada, job_role: aRole({ name: 'Manager', level: 80 }) }])
  await ensureTeamSessionReady({ locationId, nonBlocking: true })
  expect(store().currentTeamMember).toMatchObject({ id: ada.id })
  expect(store().getCurrentRoleKey()).toBe('custom')
})

test('equal look-ups are one; another kind takes its turn', async () => {
  // The first two calls have the same key and share one promise, hence the identical object. The
  // third differs in nonBlocking, waits for that look-up to end and then runs its own.
  const [first, same, beside] = await Promise.all([
    ensureTeamSessionReady({ locationId }),
    ensureTeamSessionReady({ locationId }),
    ensureTeamSessionReady({ locationId, nonBlocking: true }),
  ])
  expect(same).toBe(first)
  expect(beside).not.toBe(first)
})

test('a first member hired just now closes the gate of a register that knows only its owner', async () => {
  // A non-blocking look-up doesn't settle for a list without hired members and leaves the service
  // to find Ada. A blocking one would take this list of one as it is.
  store().setTeamMembers([theOwner()])
  expect(await ensureTeamSessionReady({ locationId, nonBlocking: true })).toMatchObject({
    requiresClockIn: true,
  })
})

test.each([
  { at: 'a start without a connection', begin: goOffline },
  { at: 'a sign-in', begin: () => safeExecuteQuery('DELETE FROM offline_team_members') },
])('$at asks for a PIN also where nobody was hired', async ({ begin }) => {
  await teamService.getTeamMembers(locationId)
  await begin()
  expect(await ensureTeamSessionReady({ locationId: openShop() })).toMatchObject({ requiresClockIn: true })
  expect(store().isClockGateLocked()).toBe(true)
})

test('the gate stays closed when a later look-up finds nobody', async () => {
  store().setClockGateHasTeamMembers(true)
  const alone = { locationId, teamMembers: [theOwner()] }
  // The list names only the owner, but the flag already in the store keeps hasTeamMembers true.
  // clearTeamData resets it, so the same call then gives false.
  expect(await ensureTeamSessionReady(alone)).toMatchObject({ hasTeamMembers: true, requiresClockIn: true })
  store().clearTeamData()
  expect(await ensureTeamSessionReady(alone)).toMatchObject({ hasTeamMembers: false, requiresClockIn: false })
})

test('a session whose member nobody knows is dropped', async () => {
  await teamService.clockIn(aMember().id, 'Harbour', null, locationId)
  expect(await ensureTeamSessionReady({ locationId, teamMembers: [ada] })).toMatchObject({
    activeSession: null,
    requiresClockIn: true,
  })
  expect(store().currentSession).toBeNull()
})

describe('when nobody can tell', () => {
  const unknown = { message: expect.stringContaining('Network request failed') }
  const atWork = async () => {
    const session = await restartClockedIn()
    store().setActiveTeamContext(session, ada)
    store().setClockGateHasTeamMembers(true)
    await safeExecuteQuery('DELETE FROM offline_team_members')
    goOffline()
    return store()
  }

  test('whoever works here goes on', async () => {
    const { currentSession } = await atWork()
    // The non-blocking look-up keeps the operator in any case. The blocking one first clears the
    // service's session and puts the operator back only because the session is active, belongs to
    // Ada and is of this location.
    for (const nonBlocking of [true, false]) {
      await expect(ensureTeamSessionReady({ locationId, nonBlocking })).rejects.toMatchObject(unknown)
      expect(store()).toMatchObject({ currentTeamMember: ada, clockGateHasTeamMembers: true })
      expect(store().currentSession).toBe(currentSession)
      expect(teamService.getCurrentTeamMember()).toMatchObject({ id: ada.id })
    }
    expect(store().sessionReadiness).toBe('ready')
  })

  test('a session of another location ends here', async () => {
    await atWork()
    // The new shop's id differs from the session's location_id, so the failed look-up publishes
    // nobody before it rejects.
    await expect(ensureTeamSessionReady({ locationId: openShop() })).rejects.toMatchObject(unknown)
    expect(store()).toMatchObject({ currentSession: null, currentTeamMember: null })
  })
})

describe('while a slow backend is asked', () => {
  /** Holds every request until it is let go. */
  function holdRequests() {
    // Taken before the spy replaces it; otherwise the mock would call itself.
    const { fetch } = globalThis
    let letGo = () => {}
    const released = new Promise<void>((resolve) => (letGo = resolve))
    const asked = new Promise<void>((resolve) =>
      jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
        resolve()
        await released
        return fetch(...request)
      }),
    )
    return { asked, letGo }
  }

  test('the member who signs in then is the operator, not the one who was found', async () => {
    await restartClockedIn()
    // With no copy on the device and only Ben in the list, Ada has to be asked for at the backend,
    // which is the request held here.
    await safeExecuteQuery('DELETE FROM offline_team_members')
    const { asked, letGo } = holdRequests()
    const ben = aMember()
    const check = ensureTeamSessionReady({ locationId, nonBlocking: true, teamMembers: [ben] })
    await asked
    // Store and look-up now disagree: the session and member differ from those noted at its start,
    // so Ben replaces Ada in the answer.
    store().setActiveTeamContext(aSession({ team_member_id: ben.id }), ben)
    store().setTeamPinValidated(true)
    letGo()
    expect(await check).toMatchObject({ activeSession: { team_member_id: ben.id }, requiresClockIn: false })
    expect(store().currentTeamMember).toBe(ben)
    expect(teamService.getCurrentTeamMember()).toBe(ben)
  })

  test('a sign-out keeps the answer from the next owner', async () => {
    const { letGo } = holdRequests()
    const check = ensureTeamSessionReady({ locationId })
    // The look-up noted its location when it started. Once that has changed, it still returns its
    // answer but writes nothing to the store or the service.
    useLocationStore.getState().clearLocationData()
    store().clearTeamData()
    letGo()
    await check
    expect(store()).toMatchObject({ clockGateHasTeamMembers: false, currentSession: null })
  })
})
