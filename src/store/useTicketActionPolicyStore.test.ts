/*
 * Signs in to a test shop and checks which ticket policy the store holds after the server accepts
 * a change, refuses it, answers with nothing or cannot be reached. Each test starts from a policy
 * fetched online, which also leaves a stored copy for the offline cases to use or spoil.
 */
import { goOffline, goOnline } from '@test/owner-session'
import { hire, type Shop, signInToShop } from '@test/shop'

import {
  DEFAULT_TICKET_ACTION_POLICY,
  FAIL_CLOSED_TICKET_ACTION_POLICY,
} from '@/services/domain/ticket-service/action-policy'
import { secureStore } from '@/services/platform/device/secure-store'

import { useTicketActionPolicyStore } from './useTicketActionPolicyStore'

const store = useTicketActionPolicyStore.getState
const switches = {
  requireBillReprintOverride: true,
  requireTicketPrintOverride: false,
  requireAddItemsOverride: false,
}
/**
 * Replaced before each test; change() reads it when called, so it must not run earlier.
 */
let shop: Shop

const change = (pin: string) => store().setPolicy({ locationId: shop.locationId, ...switches, pin })

beforeEach(async () => {
  jest.spyOn(console, 'log').mockImplementation()
  shop = await signInToShop()
  await store().refresh(shop.locationId)
})
// Runs after a failed test too, so the next one can sign in.
afterEach(goOnline)

test("a manager's change holds, also without a network", async () => {
  expect(store()).toMatchObject({
    policy: DEFAULT_TICKET_ACTION_POLICY,
    source: 'server',
    hasCachedPolicy: true,
  })
  const policy = await change((await hire('manager')).pin_code)
  expect(policy).toEqual({ ...switches, version: 1, updatedAt: expect.any(String) })
  expect(store()).toMatchObject({ policy, source: 'server', loading: false })

  goOffline()
  // The fetch fails, so the changed policy has to come from the copy, and the error is kept beside
  // it.
  await store().refresh(shop.locationId)
  expect(store()).toMatchObject({
    policy,
    source: 'cache',
    error: expect.stringContaining('Network request failed'),
  })
})

test('a change that is refused, or answered with nothing, leaves the policy', async () => {
  const message = 'Invalid owner or manager PIN'
  await expect(change((await hire('cashier')).pin_code)).rejects.toMatchObject({ message })
  // A refusal must also end the loading state, and not only reject.
  expect(store()).toMatchObject({ policy: DEFAULT_TICKET_ACTION_POLICY, loading: false, error: message })

  // A successful answer without a row has to count as a failure, or the policy would be replaced
  // by nothing.
  jest.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('[]'))
  await expect(change('0000')).rejects.toThrow('Ticket action policy update returned no data')
  expect(store().policy).toEqual(DEFAULT_TICKET_ACTION_POLICY)
})

// The second copy is valid JSON but holds no policy, so parsing alone does not make it usable.
test.each(['not JSON', '{"source":"server"}'])(
  'offline with the copy %s, everything is protected',
  async (copy) => {
    // Overwrites the copy for this location, which the refresh before the test has stored.
    await secureStore.setItem(`ticket-action-policy_${shop.locationId}`, copy)
    goOffline()
    await store().refresh(shop.locationId)
    expect(store()).toMatchObject({
      policy: FAIL_CLOSED_TICKET_ACTION_POLICY,
      source: 'fail-closed',
      hasCachedPolicy: false,
    })
  },
)
