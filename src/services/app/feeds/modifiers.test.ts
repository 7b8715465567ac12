import { signInToShop } from '@test/shop'
import { until } from '@test/until'

import { getItemIdsWithModifiers, getModifierGroupsForItem } from '@/services/domain/modifier-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'

import { followModifiers } from './modifiers'

afterAll(() => supabase.realtime.disconnect())

test('an option costs its new price at the next opening, wherever it was changed', async () => {
  const { userId, locationId: location_id, client, add } = await signInToShop()
  const item_id = await add('pos_items', { name: 'Chapati', location_id })
  const group_id = await add('pos_modifier_groups', { name: 'Extras', location_id })
  const cheese = await add('pos_modifier_options', { group_id, name: 'Cheese', price: 1500 })
  await add('pos_item_modifier_groups', { item_id, group_id })
  await getItemIdsWithModifiers()
  const readPrice = async () => {
    const [group] = await queryClient.fetchQuery({
      queryKey: queryKeys.modifiers.forItem(item_id),
      queryFn: () => getModifierGroupsForItem(item_id),
      staleTime: Infinity,
    })
    return group?.options[0]?.price
  }
  expect(await readPrice()).toBe(1500)

  const stop = followModifiers(userId)
  await until(async () => {
    if ((await readPrice()) === 2000) return true
    // Again and again, since the first may come before the feed is live.
    await client.from('pos_modifier_options').update({ price: 2000 }).eq('id', cheese).throwOnError()
    return false
  })
  stop()
})

test('an item that gets options during the first read has them here', async () => {
  const { userId, locationId: location_id, add } = await signInToShop()
  const item_id = await add('pos_items', { name: 'Soda', location_id })
  const group_id = await add('pos_modifier_groups', { name: 'Deposit', location_id })
  const queryKey = queryKeys.modifiers.list({ itemIdsWithModifiers: true })
  let endLook = (_ids: string[]) => {}
  const look = new Promise<string[]>((resolve) => (endLook = resolve))
  const looks = jest.spyOn(queryClient, 'fetchQuery')
  void queryClient.fetchQuery({ queryKey, queryFn: () => look })

  await add('pos_item_modifier_groups', { item_id, group_id })
  const stop = followModifiers(userId)
  await until(async () => looks.mock.calls.length > 1)
  endLook([])
  await until(async () => queryClient.getQueryData<string[]>(queryKey)?.includes(item_id))
  stop()
})
