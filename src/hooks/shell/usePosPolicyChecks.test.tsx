/*
 * Checks how the policy hook moves the register between modes as time passes, policy events arrive
 * and renewals fail. Each test puts a policy and a verification of chosen age into the shared
 * store, mounts the hook and reads the mode back from the store. No backend answers here, so the
 * outcomes rest on the stored verification and decision.
 */
import { act, renderHook, waitFor } from '@testing-library/react-native'

import type { PosPolicyScene } from '@/services/app/pos-policy-service/checks'
import { DEFAULT_LOCATION_POS_POLICY, UNRESTRICTED_DECISION } from '@/services/domain/pos-policy/evaluate'
import { appEvents, deviceEvents } from '@/services/platform/events'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { Location } from '@/types/location'

import { usePosPolicyChecks } from './usePosPolicyChecks'

const HOUR = 3_600_000
const policy = { ...DEFAULT_LOCATION_POS_POLICY, enabled: true }
const scene: PosPolicyScene = { userId: 'asha', isOnline: false, initState: 'ready' }
const { setPolicyContext, clearPolicyContext } = usePosRuntimePolicyStore.getState()
const mode = () => usePosRuntimePolicyStore.getState().decision.mode

/**
 * The three times are equal and the server offset is 0, so the verification is exactly the given
 * number of milliseconds old by each of them.
 */
const verifiedBefore = (ms: number) => ({
  userId: 'asha',
  locationId: 'harbour',
  policyVersion: policy.version,
  lastServerVerifiedAt: Date.now() - ms,
  verifiedLocalAt: Date.now() - ms,
  lastObservedAt: Date.now() - ms,
  serverTimeOffsetMs: 0,
})

// The silenced warn is also the spy that the last test reads to learn that a renewal has failed.
beforeEach(() => {
  jest.spyOn(console, 'warn').mockImplementation()
  useLocationStore.setState({ currentLocation: { id: 'harbour' } as Location })
})
// The policy store outlives a test, so the context is cleared to keep one test's verification from
// deciding the next one's mode.
afterEach(() => {
  jest.useRealTimers()
  clearPolicyContext()
})

test('while a register is offline, its window closes by itself and is announced once', () => {
  jest.useFakeTimers()
  // The verification is 90 seconds short of 24 hours old. After 60 seconds 30 remain and the mode
  // holds; the following 600 seconds go well past the limit, and the repeated checks in that time
  // must not announce the change again.
  setPolicyContext(policy, verifiedBefore(24 * HOUR - 90_000))
  renderHook(() => usePosPolicyChecks(scene))
  expect(mode()).toBe('offline-full')
  const stages: string[] = []
  // Listening starts after the mount, so only changes that come with the passing time are
  // collected.
  const stop = appEvents.on('pos_offline_stage_changed', (stage) =>
    stages.push(`${stage.previousMode} > ${stage.mode}`),
  )
  act(() => jest.advanceTimersByTime(60_000))
  expect(mode()).toBe('offline-full')
  act(() => jest.advanceTimersByTime(600_000))
  stop()
  expect(stages).toEqual(['offline-full > offline-restricted'])
})

test('a policy changed on this device is checked when it is this location’s', async () => {
  setPolicyContext(policy, verifiedBefore(HOUR))
  renderHook(() => usePosPolicyChecks({ ...scene, isOnline: true }))
  const update = (locationId: string) =>
    deviceEvents.emit('pos_policy_updated', { locationId, enabled: true, policyVersion: 2, timestamp: 0 })

  // The current location is harbour, so the event for market must leave the mode as it was.
  update('market')
  expect(mode()).toBe('offline-blocked')
  // There is no backend here: the register goes on by what it knows.
  update('harbour')
  // The check runs asynchronously. With a verification one hour old, it ends in the full offline
  // mode.
  await waitFor(() => expect(mode()).toBe('offline-full'))
})

test('a register that stays online asks for a new verification, and sells on when it gets none', async () => {
  jest.useFakeTimers()
  setPolicyContext(policy, verifiedBefore(72 * HOUR))
  // The decision is set by hand because a verification 72 hours old would not show by itself that
  // the register was selling before the renewal.
  usePosRuntimePolicyStore.getState().setDecision(UNRESTRICTED_DECISION)
  renderHook(() => usePosPolicyChecks({ ...scene, isOnline: true }))
  act(() => jest.advanceTimersByTime(60_000))
  // From here on the clock is real, so waitFor polls in real time while the request fails.
  jest.useRealTimers()
  // Waiting for the warning proves that a renewal was tried and has failed. Without it, the mode
  // could be read before the attempt had ended.
  await waitFor(() =>
    expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('renewal failed'), expect.anything()),
  )
  expect(mode()).toBe('online-verified')
})
