/*
 * Mounts the background duties for a register in a signed-in test shop and watches what they bring
 * about: a row in the device table, and a modifier query that keeps up with changes. The effects
 * work asynchronously, so the results are awaited with waitFor.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { renderHook, waitFor } from '@testing-library/react-native'

import { failNext } from '@test/owner-session'
import { signInToShop } from '@test/shop'
import { useItemIdsWithModifiers } from '@/hooks/queries/useModifiers'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'

import { useBackgroundDuties } from './useBackgroundDuties'

// An open realtime socket could keep the Jest process from ending.
afterAll(() => supabase.realtime.disconnect())

test('a register that is ready enters itself among the devices, with its location', async () => {
  const { userId, locationId, read } = await signInToShop()
  renderHook(() => useBackgroundDuties({ userId, isOnline: true, initState: 'ready' }))
  await waitFor(async () => expect(await read('pos_devices')).toMatchObject([{ location_id: locationId }]))
})

test('a deposit that is put on an item elsewhere is asked for here, whatever the first look has missed', async () => {
  const { userId, add } = await signInToShop()
  const [soda, deposit] = [
    await add('pos_items', { name: 'Soda' }),
    await add('pos_modifier_groups', { name: 'Deposit' }),
  ]
  const water = await add('pos_items', { name: 'Water' })
  await add('pos_item_modifier_groups', { item_id: soda, group_id: deposit })
  // One read of the links is set to fail before the hooks mount. The set with soda must still
  // arrive, so a later read has to make up for it.
  await failNext(userId, 'GET', 'pos_item_modifier_groups')

  // Both hooks run in one component, and the query uses the app's own queryClient rather than a
  // fresh one, so it shares the cache that the app's services import.
  const { result } = renderHook(
    () => {
      useBackgroundDuties({ userId, isOnline: true, initState: 'ready' })
      return useItemIdsWithModifiers().data
    },
    { wrapper: ({ children }) => <QueryClientProvider client={queryClient}>{children}</QueryClientProvider> },
  )
  await waitFor(() => expect(result.current).toEqual(new Set([soda])))

  // The test itself asks for no new read here, so water can join the set only if the mounted hooks
  // notice the new link.
  await add('pos_item_modifier_groups', { item_id: water, group_id: deposit })
  await waitFor(() => expect(result.current).toEqual(new Set([soda, water])))
})
