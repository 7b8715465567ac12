import { randomUUID } from 'node:crypto'

import { hire, signInToShop } from '@test/shop'
import { until } from '@test/until'

import { loadPersistedTicketActionPolicy } from '@/services/domain/ticket-service/action-policy'
import { supabase } from '@/services/platform/supabase'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'

import { followTicketActionPolicy } from './ticket-policy'

afterAll(() => supabase.removeAllChannels())

test('changes at another register reach the store and the offline copy', async () => {
  const { client, locationId } = await signInToShop()
  const { pin_code } = await hire('manager')
  const stop = followTicketActionPolicy(locationId)

  // The first may come with the read at the start; the last can only come by the feed.
  for (const [index, isProtected] of [true, false, true].entries()) {
    await client
      .rpc('update_location_ticket_action_policy', {
        p_location_id: locationId,
        p_require_bill_reprint_override: false,
        p_require_ticket_print_override: isProtected,
        p_require_add_items_override: true,
        p_pin: pin_code,
      })
      .throwOnError()
    await until(async () => (await loadPersistedTicketActionPolicy(locationId)).version === index + 1)
    const { policy } = useTicketActionPolicyStore.getState()
    expect(policy.requireTicketPrintOverride).toBe(isProtected)
    expect(await loadPersistedTicketActionPolicy(locationId)).toEqual(policy)
  }
  stop()
})

test('the late answer for a location that was left does not loosen the policy of the next', async () => {
  const { locationId } = await signInToShop()
  const { refresh, hydrate } = useTicketActionPolicyStore.getState()
  await Promise.all([refresh(locationId), hydrate(randomUUID())])
  expect(useTicketActionPolicyStore.getState()).toMatchObject({ source: 'fail-closed', loading: false })
})
