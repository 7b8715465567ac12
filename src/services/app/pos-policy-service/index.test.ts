import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { LocationService } from '@/services/domain/location-service'
import { DEFAULT_LOCATION_POS_POLICY } from '@/services/domain/pos-policy/evaluate'
import { toLocationPosPolicy } from '@/services/domain/pos-policy/policy-row'
import { secureStore } from '@/services/platform/device/secure-store'
import { supabase } from '@/services/platform/supabase'

import {
  clearPosPolicyContext,
  fetchLocationPosPolicies,
  fetchLocationPosPolicy,
  fetchPosServerTime,
  loadPersistedPosPolicy,
  loadPosServerVerification,
  markPosServerVerified,
  setLocationPosPolicyEnabled,
  updatePosPolicyLastObservedAt,
} from './index'

let userId: string
let harbour: string
let market: string

beforeAll(async () => {
  jest.spyOn(console, 'log').mockImplementation()
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
  const open = (name: string) => LocationService.createLocation({ name }, userId)
  ;[harbour, market] = (await Promise.all([open('Harbour'), open('Market')])).map(({ id }) => id) as [
    string,
    string,
  ]
})
afterEach(() => jest.useRealTimers())
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

test('a policy row keeps what it says and gets defaults for the rest', () => {
  expect(toLocationPosPolicy({ enabled: null, max_offline_transaction_amount: '250.50' })).toEqual({
    ...DEFAULT_LOCATION_POS_POLICY,
    enabled: true,
    maxOfflineTransactionAmount: 250.5,
  })
  const row = {
    version: 4,
    enabled: false,
    allow_restricted_cash: false,
    max_pending_offline_transactions: 0,
  }
  expect(toLocationPosPolicy(row)).toMatchObject({
    version: 4,
    enabled: false,
    allowRestrictedCash: false,
    maxPendingOfflineTransactions: 0,
  })
})

test('the policy on the device follows every fetch and every change', async () => {
  expect(await fetchLocationPosPolicy(userId, harbour)).toEqual(DEFAULT_LOCATION_POS_POLICY)
  const enabled = await setLocationPosPolicyEnabled({ userId, locationId: harbour, enabled: true })
  expect(enabled).toMatchObject({ enabled: true, idleLockSeconds: 40, maxOfflineTransactionAmount: null })
  expect(await loadPersistedPosPolicy(userId, harbour)).toEqual(enabled)

  const { error } = await supabase
    .from('location_pos_policies')
    .update({ full_offline_hours: 1.5 })
    .eq('location_id', harbour)
  expect(error).toBeNull()
  const policies = await fetchLocationPosPolicies(userId, [harbour, market])
  expect(policies.get(harbour)).toMatchObject({ enabled: true, fullOfflineHours: 1.5 })
  expect(policies.get(market)).toEqual(DEFAULT_LOCATION_POS_POLICY)
  for (const [id, policy] of policies) expect(await loadPersistedPosPolicy(userId, id)).toEqual(policy)
  expect(await fetchLocationPosPolicies(userId, [])).toEqual(new Map())
})

test('a refused change is an error, and the policy on the device stays', async () => {
  const foreign = '00000000-0000-4000-8000-000000000000'
  const change = setLocationPosPolicyEnabled({ userId, locationId: foreign, enabled: true })
  await expect(change).rejects.toMatchObject({ code: '42501' })
  expect(await loadPersistedPosPolicy(userId, foreign)).toEqual(DEFAULT_LOCATION_POS_POLICY)
})

test('a verification tells both clocks, and its last seen time never goes back', async () => {
  const now = Date.parse('2026-03-01T12:00:00Z')
  jest.useFakeTimers({ now, doNotFake: ['nextTick', 'setImmediate'] })
  const policy = { ...DEFAULT_LOCATION_POS_POLICY, version: 3 }
  const verified = await markPosServerVerified({
    userId,
    locationId: harbour,
    policy,
    serverNow: now + 90_000,
  })
  expect(verified).toEqual({
    userId,
    locationId: harbour,
    policyVersion: 3,
    lastServerVerifiedAt: now + 90_000,
    verifiedLocalAt: now,
    lastObservedAt: now,
    serverTimeOffsetMs: 90_000,
  })
  jest.setSystemTime(now + 5000)
  const seen = await updatePosPolicyLastObservedAt(verified)
  expect(seen).toEqual({ ...verified, lastObservedAt: now + 5000 })
  jest.setSystemTime(now - 3_600_000)
  expect(await updatePosPolicyLastObservedAt(seen)).toEqual(seen)
  expect(await loadPosServerVerification(userId, harbour)).toEqual(seen)

  await clearPosPolicyContext(userId, harbour)
  expect(await loadPosServerVerification(userId, harbour)).toBeNull()
})

test('what is no record reads as nothing', async () => {
  await secureStore.setItem(`pos-server-verification_${userId}_${harbour}`, '{"userId":')
  await secureStore.setItem(`pos-runtime-policy_${userId}_${harbour}`, 'null')
  expect(await loadPosServerVerification(userId, harbour)).toBeNull()
  expect(await loadPersistedPosPolicy(userId, harbour)).toEqual(DEFAULT_LOCATION_POS_POLICY)
})

test('the backend tells its time', async () => {
  expect(Math.abs((await fetchPosServerTime()) - Date.now())).toBeLessThan(60_000)
})
