/*
 * Checks what a register may do on two levels: `canPerformPosAction` gets a mode and a policy
 * directly, while `assertPosActionAllowed` reads them from the policy store. That store is shared
 * by all tests here, so `work` fills it and it is cleared after each test. The limits, the lock,
 * the event and the error are only seen through the second.
 */
import { appEvents, type AppEvents } from '@/services/platform/events'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { LocationPosPolicy, PosPolicyAction, PosRuntimeMode } from '@/types/pos-policy'

import { canPerformPosAction } from './actions'
import { DEFAULT_LOCATION_POS_POLICY } from './evaluate'
import { assertPosActionAllowed } from './gate'

const on: LocationPosPolicy = { ...DEFAULT_LOCATION_POS_POLICY, enabled: true }
const { setPolicyContext, setDecision, lockTerminal, unlockTerminal, clearPolicyContext } =
  usePosRuntimePolicyStore.getState()

/**
 * Both functions look only at `mode`. The other fields are there to complete the type.
 */
const decisionOf = (mode: PosRuntimeMode) =>
  ({ mode, resumeAction: 'instant-resume', verificationAgeMs: 0, reason: 'online' }) as const

/**
 * The given fields go over an enabled default policy, so a test names only those it is about.
 */
function work(mode: PosRuntimeMode, policy: Partial<LocationPosPolicy> = {}) {
  setPolicyContext({ ...on, ...policy }, null)
  setDecision(decisionOf(mode))
}

// The last test depends on this. The one before it leaves an online register behind, which would
// let the cash sale through.
afterEach(clearPolicyContext)

const no = { allowRestrictedCash: false, allowRestrictedOfflineCard: false }

// An action without a rule of its own, such as `location.switch`, is refused offline even in the
// full window. A refund needs both that window and the policy's consent.
test.each<[PosPolicyAction, Partial<LocationPosPolicy>, boolean, boolean, boolean]>([
  // action, policy, then whether the full window, the restricted one and a blocked register allow it
  ['cached.read', no, true, true, true],
  ['pending.sync', no, true, true, true],
  ['sale.cash', {}, true, true, false],
  ['sale.cash', no, true, false, false],
  ['sale.card.offline', {}, true, true, false],
  ['sale.card.offline', no, true, false, false],
  ['refund', {}, false, false, false],
  ['refund', { allowFullOfflineRefunds: true }, true, false, false],
  ['sale.card.online', {}, false, false, false],
  ['location.switch', {}, false, false, false],
])('offline, %s with %j', (action, over, ...allowed) => {
  // In the order of the three expected values. The provider is said to take offline cards, so the
  // card rows depend on mode and policy alone.
  const modes = ['offline-full', 'offline-restricted', 'offline-blocked'] as const
  const policy = { ...on, ...over }
  expect(modes.map((mode) => canPerformPosAction(action, decisionOf(mode), policy, true))).toEqual(allowed)
  // Online, neither the policy nor the missing word about the provider matters.
  expect(canPerformPosAction(action, decisionOf('online-verified'), policy)).toBe(true)
})

test('an offline card needs a provider that takes it', () => {
  work('offline-full')
  expect(() => assertPosActionAllowed('sale.card.offline')).toThrow('unavailable while POS is offline-full')
  assertPosActionAllowed('sale.card.offline', { providerSupportsOfflineCard: true })
})

test.each([
  { why: 'an amount at the limit', facts: { amount: 500 }, allowed: true },
  { why: 'an amount above it', facts: { amount: 501 }, allowed: false },
  { why: 'the last sale that may wait', facts: { pendingOfflineTransactions: 2 }, allowed: true },
  { why: 'one more than may wait', facts: { pendingOfflineTransactions: 3 }, allowed: false },
  { why: 'a caller that tells no figures', facts: {}, allowed: true },
])('offline limits: $why', ({ facts, allowed }) => {
  // The two limits end differently: an amount of exactly 500 passes, but 3 waiting sales already
  // fill the other limit.
  const limits = { maxOfflineTransactionAmount: 500, maxPendingOfflineTransactions: 3 }
  const sell = () => assertPosActionAllowed('sale.cash', facts)
  work('offline-full', limits)
  if (allowed) sell()
  else expect(sell).toThrow('Action sale.cash is unavailable while POS is offline-full')
  // The same figures again, now online, where even 501 passes.
  work('online-verified', limits)
  sell()
})

test('a refusal is typed and announced', () => {
  const announced: AppEvents['pos_policy_action_blocked'][] = []
  const stop = appEvents.on('pos_policy_action_blocked', (event) => announced.push(event))
  // Not the default version 1, so the event must have taken it from the policy in the store.
  work('offline-restricted', { allowRestrictedCash: false, version: 7 })
  expect(() => assertPosActionAllowed('sale.cash')).toThrow(
    expect.objectContaining({
      name: 'PosActionBlockedError',
      code: 'POS_ACTION_BLOCKED',
      action: 'sale.cash',
      runtimeMode: 'offline-restricted',
    }),
  )
  // Stopped before the comparison, so that a failure there does not leave the listener behind.
  stop()
  expect(announced).toMatchObject([
    { action: 'sale.cash', mode: 'offline-restricted', terminalLocked: false, policyVersion: 7 },
  ])
})

test('a locked register refuses everything until somebody unlocks it', () => {
  work('online-verified')
  lockTerminal('idle')
  // Every mode allows this action, so only the lock can have refused it.
  expect(() => assertPosActionAllowed('cached.read')).toThrow(
    expect.objectContaining({ runtimeMode: 'terminal-locked' }),
  )
  unlockTerminal()
  assertPosActionAllowed('sale.cash')
})

test('a register that nobody has judged yet sells nothing', () => {
  expect(() => assertPosActionAllowed('sale.cash')).toThrow('while POS is offline-blocked')
})
