/*
 * Checks the two resume decisions with plain values, row by row, at the points where the answer
 * changes.
 */
import { isHardRecoveryRequired, selectResumeRecoveryTier } from './tiers'

// The limit itself, 900,000 ms, already loads everything and outranks the PIN lock; one
// millisecond less does not. A hard recovery does so after any time, here one second.
test.each([
  [900_000, 'pin-lock', false, 'blocking-recovery'],
  [899_999, 'pin-lock', false, 'pin-lock'],
  [899_999, 'full-recovery', false, 'light-refresh'],
  [1_000, 'instant-resume', true, 'blocking-recovery'],
] as const)(
  'away %d ms, %s, hard %s: %s',
  (backgroundDurationMs, resumeAction, hardRecoveryRequired, tier) => {
    expect(selectResumeRecoveryTier({ backgroundDurationMs, resumeAction, hardRecoveryRequired })).toBe(tier)
  },
)

// Each change is laid over a register verified for the same user, location and policy version 2.
// Version 3 counts only while the policy is on.
test.each([
  { why: 'all as verified', change: {}, isHard: false },
  { why: 'never verified', change: { verification: null }, isHard: false },
  { why: 'signed out', change: { userId: null, verification: null }, isHard: true },
  { why: 'another user', change: { userId: 'ben' }, isHard: true },
  { why: 'another location', change: { locationId: 'harbour' }, isHard: true },
  { why: 'a newer policy', change: { policy: { enabled: true, version: 3 } }, isHard: true },
  { why: 'a newer policy that is off', change: { policy: { enabled: false, version: 3 } }, isHard: false },
])('hard recovery: $why', ({ change, isHard }) => {
  const place = { userId: 'asha', locationId: 'market' }
  const verified = {
    ...place,
    policy: { enabled: true, version: 2 },
    verification: { ...place, policyVersion: 2 },
  }
  expect(isHardRecoveryRequired({ ...verified, ...change })).toBe(isHard)
})
