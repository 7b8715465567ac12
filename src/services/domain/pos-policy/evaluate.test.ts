/*
 * Checks the offline rules as a table. Each row changes a few fields of one base input, and the
 * mode, the resume action and the reason are compared together. The base alone would give
 * `offline-full`, `instant-resume` and `within-offline-window`, so a row shows what moves the
 * decision away from that. The age of the verification is left to a test of its own.
 */
import type { LocationPosPolicy } from '@/types/pos-policy'

import {
  DEFAULT_LOCATION_POS_POLICY,
  evaluatePosRuntimePolicy,
  type PosRuntimeEvaluationInput,
} from './evaluate'

/**
 * Passed in as `now`, so the rows at the edge of a window are exact to the millisecond and do not
 * depend on when the tests run.
 */
const now = Date.parse('2026-03-01T12:00:00Z')
const hours = (count: number) => count * 3_600_000
/**
 * The default policy is off, and the evaluation then returns before it looks at the other input.
 * Turned on, its numbers hold: 40 idle seconds, 24 full hours and 48 restricted ones, so a
 * register is blocked from hour 72.
 */
const on: LocationPosPolicy = { ...DEFAULT_LOCATION_POS_POLICY, enabled: true }

/** Offline for an hour, with a cashier at work. */
const evaluate = (over: Partial<PosRuntimeEvaluationInput>) =>
  evaluatePosRuntimePolicy({
    policy: on,
    now,
    online: false,
    lastServerVerifiedAt: now - hours(1),
    inactivityMs: 0,
    operatorActive: true,
    sessionValid: true,
    cacheSafe: true,
    ...over,
  })

// `policy: undefined` replaces the base policy in the spread and so brings in the default one.
// Negative hours count as 0: with -9 and 2, an age of one hour is past the full window and inside
// the restricted one. The restart row is idle for 40 seconds too, and shows that a full recovery
// goes before the PIN.
test.each<{ why: string; input: Partial<PosRuntimeEvaluationInput>; expected: [string, string, string] }>([
  {
    why: 'a policy that is off restricts nothing',
    input: { policy: undefined, lastServerVerifiedAt: null, sessionValid: false },
    expected: ['online-verified', 'full-recovery', 'hard-recovery'],
  },
  {
    why: 'a connection is enough, even with a clock turned back',
    input: { online: true, lastObservedAt: now + hours(5) },
    expected: ['online-verified', 'instant-resume', 'online'],
  },
  {
    why: 'the last minute of the full window',
    input: { lastServerVerifiedAt: now - hours(24) + 60_000 },
    expected: ['offline-full', 'instant-resume', 'within-offline-window'],
  },
  {
    why: 'the restricted window follows the full one at once',
    input: { lastServerVerifiedAt: now - hours(24) },
    expected: ['offline-restricted', 'instant-resume', 'restricted-offline-window'],
  },
  {
    why: 'both windows are over',
    input: { lastServerVerifiedAt: now - hours(72) },
    expected: ['offline-blocked', 'instant-resume', 'offline-window-expired'],
  },
  {
    why: 'negative hours are no window',
    input: { policy: { ...on, fullOfflineHours: -9, restrictedOfflineHours: 2 } },
    expected: ['offline-restricted', 'instant-resume', 'restricted-offline-window'],
  },
  {
    why: 'never verified',
    input: { lastServerVerifiedAt: null },
    expected: ['offline-blocked', 'instant-resume', 'missing-verification'],
  },
  {
    why: 'a clock may drift by five minutes',
    input: { lastObservedAt: now + 300_000 },
    expected: ['offline-full', 'instant-resume', 'within-offline-window'],
  },
  {
    why: 'a clock behind the last time seen was turned back',
    input: { lastObservedAt: now + 300_001 },
    expected: ['offline-blocked', 'instant-resume', 'clock-rollback'],
  },
  {
    why: 'so was one behind the verification',
    input: { lastServerVerifiedAt: now + 300_001 },
    expected: ['offline-blocked', 'instant-resume', 'clock-rollback'],
  },
  {
    why: 'a cashier away for the whole idle time',
    input: { inactivityMs: 40_000 },
    expected: ['offline-full', 'pin-lock', 'idle-lock'],
  },
  {
    why: 'nobody is clocked in, so nobody has to prove who he is',
    input: { inactivityMs: 40_000, operatorActive: false },
    expected: ['offline-full', 'instant-resume', 'within-offline-window'],
  },
  {
    why: 'a restart reloads everything, but sales go on',
    input: { processRestart: true, inactivityMs: 40_000 },
    expected: ['offline-full', 'full-recovery', 'hard-recovery'],
  },
  ...(
    [
      { identityChanged: true },
      { locationChanged: true },
      { sessionValid: false },
      { cacheSafe: false },
    ] satisfies Partial<PosRuntimeEvaluationInput>[]
  ).map((input) => ({
    why: `online, ${JSON.stringify(input)} reloads everything too`,
    input: { online: true, ...input },
    expected: ['online-verified', 'full-recovery', 'hard-recovery'] as [string, string, string],
  })),
])('the policy: $why', ({ input, expected }) => {
  const { mode, resumeAction, reason } = evaluate(input)
  expect([mode, resumeAction, reason]).toEqual(expected)
})

test('the age of the verification is told, and is never negative', () => {
  // Five seconds ahead is within the clock's tolerance and gives 0 instead of -5000. Null stays
  // null, so that a missing verification does not look like a fresh one.
  const ages = [now - 5000, now + 5000, null].map(
    (at) => evaluate({ lastServerVerifiedAt: at }).verificationAgeMs,
  )
  expect(ages).toEqual([5000, 0, null])
})
