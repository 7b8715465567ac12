import { failNext, goOffline, goOnline, signInNewOwner } from '@test/owner-session'
import { holdAnswers } from '@test/late-answers'
import { LocationService } from '@/services/domain/location-service'
import { DEFAULT_LOCATION_POS_POLICY } from '@/services/domain/pos-policy/evaluate'
import { queryRecords } from '@/services/platform/database/records'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useRecoveryStore } from '@/store/useRecoveryStore'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import type { PosServerVerification } from '@/types/pos-policy'

import {
  decidePosPolicyAtReady,
  type PosPolicyScene,
  preparePosPolicy,
  renewPosPolicy,
  renewServerVerification,
  runPosPolicyEvaluation,
  runServerVerification,
} from './checks'

let userId: string
let locationId: string

const scene = (over: Partial<PosPolicyScene> = {}): PosPolicyScene => ({
  userId,
  isOnline: true,
  initState: 'ready',
  ...over,
})
const state = () => usePosRuntimePolicyStore.getState()

const setPolicy = (enabled: boolean) =>
  supabase
    .from('location_pos_policies')
    .upsert({ location_id: locationId, enabled, updated_by: userId }, { onConflict: 'location_id' })
    .throwOnError()

beforeAll(async () => {
  jest.spyOn(console, 'log').mockImplementation()
  userId = await signInNewOwner()
})
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  const location = await LocationService.createLocation({ name: 'Harbour' }, userId)
  locationId = location.id
  useLocationStore.setState({ currentLocation: location })
  state().clearPolicyContext()
})
afterEach(goOnline)
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

const enabled = { ...DEFAULT_LOCATION_POS_POLICY, enabled: true, version: 3 }

const aVerification = (over: Partial<PosServerVerification> = {}): PosServerVerification => ({
  userId,
  locationId,
  policyVersion: 3,
  lastServerVerifiedAt: Date.now(),
  verifiedLocalAt: Date.now(),
  lastObservedAt: Date.now(),
  serverTimeOffsetMs: 0,
  ...over,
})

// First in the file: a process starts once.
test('only the first offline start is told that the app was restarted', async () => {
  state().setPolicyContext(enabled, aVerification())
  await decidePosPolicyAtReady(scene({ isOnline: false }), false)
  expect(state().decision).toMatchObject({ mode: 'offline-full', resumeAction: 'full-recovery' })
  await decidePosPolicyAtReady(scene({ isOnline: false }), false)
  expect(state().decision).toMatchObject({ mode: 'offline-full', resumeAction: 'instant-resume' })
})

test('a register that opened from old data is restricted until the backend has been seen', async () => {
  await setPolicy(true)
  state().setPolicyContext(enabled, aVerification({ verifiedLocalAt: Date.now() - 60_000 }))
  await decidePosPolicyAtReady(scene(), true)
  expect(state().decision).toMatchObject({ mode: 'offline-restricted', resumeAction: 'instant-resume' })
  expect(state().decision.verificationAgeMs).toBeGreaterThanOrEqual(60_000)

  useRecoveryStore.getState().enterDegradedMode('Slow network')
  await decidePosPolicyAtReady(scene(), false)
  expect(state().decision.mode).toBe('online-verified')
  expect(useRecoveryStore.getState().degraded).toBe(false)
})

test('a register that opened from old data is free where the policy is off', async () => {
  await decidePosPolicyAtReady(scene(), true)
  expect(state().decision.mode).toBe('online-verified')
})

test('a verified register counts its offline hours from now', async () => {
  await setPolicy(true)
  const announced = jest.fn()
  const stop = appEvents.on('pos_server_verification_complete', announced)
  const verification = await runServerVerification(scene())
  stop()
  expect(verification).toMatchObject({ userId, locationId, policyVersion: state().policy.version })
  expect(state()).toMatchObject({
    verification,
    decision: { mode: 'online-verified', resumeAction: 'instant-resume', reason: 'online' },
  })
  expect(announced).toHaveBeenCalledWith(
    expect.objectContaining({ userId, locationId, policyVersion: verification?.policyVersion }),
  )

  goOffline()
  expect(runPosPolicyEvaluation(scene({ isOnline: false }))).toMatchObject({
    mode: 'offline-full',
    resumeAction: 'instant-resume',
  })
})

test.each([
  { why: 'after three days online', hours: 73, isOnline: true, isRenewed: true, mode: 'offline-full' },
  { why: 'when the start got none', hours: null, isOnline: true, isRenewed: true, mode: 'offline-full' },
  { why: 'not within the hour', hours: 0.5, isOnline: true, isRenewed: false, mode: 'offline-full' },
  { why: 'not while blocked', hours: 73, isOnline: false, isRenewed: false, mode: 'offline-blocked' },
])('a verification is renewed: $why', async ({ hours, isOnline, isRenewed, mode }) => {
  await setPolicy(true)
  const before = hours === null ? null : aVerification({ verifiedLocalAt: Date.now() - hours * 3_600_000 })
  state().setPolicyContext(enabled, before)
  runPosPolicyEvaluation(scene({ isOnline }))
  await renewServerVerification(scene())
  expect(state().verification !== before).toBe(isRenewed)
  expect(runPosPolicyEvaluation(scene({ isOnline: false })).mode).toBe(mode)
})

test('where the policy is off there is nothing to verify and nothing restricted', async () => {
  await setPolicy(false)
  expect(await runServerVerification(scene())).toBeNull()
  expect(state().decision).toMatchObject({ mode: 'online-verified', reason: 'hard-recovery' })
})

test('an answer for the location before changes nothing here', async () => {
  await setPolicy(true)
  const verifying = runServerVerification(scene())
  useLocationStore.setState({ currentLocation: null })
  expect(await verifying).toBeNull()
  expect(state().policy.enabled).toBe(false)
})

test.each<{ why: string; verified?: Partial<PosServerVerification>; now?: Partial<PosPolicyScene> }>([
  { why: 'the verification is another user’s', verified: { userId: 'juma' } },
  { why: 'the verification is another location’s', verified: { locationId: 'market' } },
  { why: 'the policy was changed since', verified: { policyVersion: 2 } },
  { why: 'nobody is signed in', now: { userId: null } },
  { why: 'no data is in place', now: { initState: 'error' } },
])('a return needs a full start when $why', ({ verified, now }) => {
  state().setPolicyContext(enabled, aVerification())
  expect(runPosPolicyEvaluation(scene()).resumeAction).toBe('instant-resume')
  state().setPolicyContext(enabled, aVerification(verified))
  expect(runPosPolicyEvaluation(scene(now)).resumeAction).toBe('full-recovery')
})

test('a first load takes the policies of the backend, a start from the cache those of the device', async () => {
  await setPolicy(true)
  await renewPosPolicy(userId, locationId)
  expect(state().policy.enabled).toBe(true)
  expect(useTicketActionPolicyStore.getState().source).toBe('server')
  expect(
    await queryRecords('location_ticket_action_policies', 'location_id = ?', [locationId]),
  ).toMatchObject([{ require_add_items_override: 1, require_ticket_print_override: 0 }])

  state().clearPolicyContext()
  const requests = jest.spyOn(globalThis, 'fetch')
  await preparePosPolicy({ userId, locationId })
  expect(requests).not.toHaveBeenCalled()
  expect(state().policy.enabled).toBe(true)
  expect(useTicketActionPolicyStore.getState().source).toBe('cache')
})

test('a policy that cannot be fetched leaves the one on the device in force', async () => {
  await setPolicy(true)
  await runServerVerification(scene())
  state().clearPolicyContext()
  await preparePosPolicy({ userId, locationId })
  await failNext(userId, 'GET', 'location_pos_policies')
  await renewPosPolicy(userId, locationId)
  expect(state().policy.enabled).toBe(true)
})

test('the policy of a location whose load has failed does not come late to the one before', async () => {
  await setPolicy(true)
  const answers = holdAnswers('location_pos_policies')
  const renewing = renewPosPolicy(userId, locationId)
  await answers.whenAsked()
  useLocationStore.setState({ currentLocation: null })
  answers.release()
  await renewing
  expect(state().policy.enabled).toBe(false)
})
