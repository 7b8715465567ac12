import { longestWaitOf } from '@test/longest-wait'
import { goOffline, goOnline, openShop, failNext, signInNewOwner } from '@test/owner-session'

import * as scope from '@/services/domain/shared/scope'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { ModifierGroup } from '@/types/modifier'
import { changesBetween } from '@/utils/changes'

import {
  createModifierGroup,
  deleteModifierGroup,
  setItemModifierGroups,
  updateModifierGroup,
} from './changes'
import { readLocalGroups } from './local-groups'
import {
  getItemIdsWithModifiers,
  getModifierGroups,
  getModifierGroupsForItem,
  getModifierGroupsForItems,
} from './index'

let userId: string
let shop: string
let chai: string
let ugali: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  userId = await signInNewOwner()
  const location = { name: 'Harbour', is_default: true }
  shop = (await supabase.from('pos_locations').insert(location).select('id').single().throwOnError()).data.id
  openShop(shop)
  const items = [{ name: 'Chai' }, { name: 'Ugali' }]
  const { data } = await supabase.from('pos_items').insert(items).select('id').throwOnError()
  ;[chai, ugali] = data.map(({ id }) => id) as [string, string]
})
afterEach(goOnline)

const milk = { name: 'Milk', options: [{ name: 'Oat', price: 50 }, { name: 'Soy' }] }
const optionsOf = (groups: { options: { name: string }[] }[]) =>
  groups.map(({ options }) => options.map(({ name }) => name))

/** As the form does it: `group` is what it was opened with. */
const replaceOptions = (group: ModifierGroup, options: { name: string }[]) =>
  updateModifierGroup(group.id, { loaded: { options: group.options }, changed: { options } })

/** A device that has seen no more than its sale screen. */
async function openOnNewDevice() {
  for (const table of ['pos_modifier_groups', 'pos_modifier_options', 'pos_item_modifier_groups']) {
    await safeExecuteQuery(`DELETE FROM ${table}`)
  }
  await getItemIdsWithModifiers()
}

test('a group is made with the options that have a name', async () => {
  const options = [
    { name: ' Oat ', price: '0.5' },
    { name: ' ' },
    { name: 'Soy', price: 'x', is_default: true },
  ]
  const group = await createModifierGroup({ name: 'Milk', is_required: true, min_selection: 1, options })
  const wanted = {
    name: 'Milk',
    type: 'addon',
    is_required: true,
    min_selection: 1,
    max_selection: null,
    location_id: shop,
    user_id: userId,
    is_active: true,
    options: [
      { name: 'Oat', price: 0.5, sort_order: 0, is_default: false },
      { name: 'Soy', price: 0, sort_order: 1, is_default: true },
    ],
  }
  expect(group).toMatchObject(wanted)
  expect(await getModifierGroups()).toMatchObject([{ ...wanted, itemCount: 0 }])
  goOffline()
  expect(await getModifierGroups()).toMatchObject([wanted])
})

test('what the sale screen has seen online, it offers offline', async () => {
  const milkGroup = await createModifierGroup(milk)
  const { id: milkId } = milkGroup
  const { id: sizeId } = await createModifierGroup({ name: 'Size' })
  await setItemModifierGroups(chai, [sizeId, milkId])
  await setItemModifierGroups(ugali, [sizeId])
  const check = async () => {
    expect((await getItemIdsWithModifiers()).sort()).toEqual([chai, ugali].sort())
    const groupsOf = await getModifierGroupsForItems([chai, ugali, randomUUID()])
    expect([...groupsOf.keys()].sort()).toEqual([chai, ugali].sort())
    expect(groupsOf.get(chai)).toMatchObject([{ name: 'Size' }, { name: 'Milk', options: [{}, {}] }])
  }
  await openOnNewDevice()
  await check()
  goOffline()
  await check()
  await goOnline()

  await replaceOptions(milkGroup, [{ name: 'Almond' }])
  await deleteModifierGroup(sizeId)
  const checkAgain = async () => {
    expect(optionsOf(await getModifierGroupsForItem(chai))).toEqual([['Almond']])
    expect(await getModifierGroupsForItem(ugali)).toEqual([])
    expect(optionsOf(await getModifierGroups())).toEqual([['Almond']])
  }
  await checkAgain()
  goOffline()
  await checkAgain()
})

test('a group that is just being copied is not offered without its options', async () => {
  const { id } = await createModifierGroup(milk)
  for (const table of ['pos_modifier_groups', 'pos_modifier_options'])
    await safeExecuteQuery(`DELETE FROM ${table}`)
  const { replaceCopies } = scope
  const offered: string[][][] = []
  jest.spyOn(scope, 'replaceCopies').mockImplementation(async (...copying) => {
    const isStored = await replaceCopies(...copying)
    offered.push(optionsOf(await readLocalGroups({ where: 'id = ?', values: [id] })))
    return isStored
  })
  await getModifierGroups()
  expect(offered).toEqual([[], [['Oat', 'Soy']]])
})

test('what was changed elsewhere is not offered any more offline', async () => {
  const { id } = await createModifierGroup(milk)
  const { id: sizeId } = await createModifierGroup({ name: 'Size' })
  await setItemModifierGroups(chai, [id, sizeId])
  await supabase.from('pos_modifier_options').delete().eq('name', 'Soy')
  await supabase.from('pos_modifier_groups').update({ is_active: false }).eq('id', sizeId)
  expect(await getModifierGroups()).toMatchObject([{ name: 'Milk', itemCount: 1 }])
  goOffline()
  expect(optionsOf(await getModifierGroupsForItem(chai))).toEqual([['Oat']])
})

test('on a line that does not answer, nobody waits for options that are on the device, or for deleted ones', async () => {
  const { id } = await createModifierGroup(milk)
  const { id: sizeId } = await createModifierGroup({ name: 'Size' })
  await setItemModifierGroups(chai, [id])
  await setItemModifierGroups(ugali, [sizeId])
  await deleteModifierGroup(sizeId)
  await getItemIdsWithModifiers()
  const line = jest.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}))
  const wait = await longestWaitOf(async () => {
    expect(optionsOf(await getModifierGroupsForItem(chai))).toEqual([['Oat', 'Soy']])
    expect(await getModifierGroupsForItem(ugali)).toEqual([])
  })
  expect(wait).toBeLessThan(1500)
  line.mockRestore()
})

test('options that were changed elsewhere are there at the next opening, offline too', async () => {
  const { id } = await createModifierGroup(milk)
  await setItemModifierGroups(chai, [id])
  await getItemIdsWithModifiers()
  await supabase.from('pos_modifier_options').update({ price: 80 }).eq('name', 'Oat')
  await new Promise<void>((resolve) => void getModifierGroupsForItem(chai, resolve))
  const seen = await getModifierGroupsForItem(chai)
  expect(seen[0]!.options[0]!.price).toBe(80)
  goOffline()
  expect(await getModifierGroupsForItem(chai)).toEqual(seen)
})

test('options are replaced only when others are passed', async () => {
  const group = await createModifierGroup(milk)
  const renamed = await updateModifierGroup(group.id, changesBetween({ name: 'Milk' }, { name: 'Milks' }))
  expect(optionsOf([renamed])).toEqual([['Oat', 'Soy']])
  expect(optionsOf([await replaceOptions(group, [])])).toEqual([[]])
  expect(await getModifierGroups()).toMatchObject([{ name: 'Milks', options: [] }])
})

test('an item can lose all its groups', async () => {
  const { id } = await createModifierGroup(milk)
  await setItemModifierGroups(chai, [id])
  await setItemModifierGroups(chai, [], [id])
  expect(await getItemIdsWithModifiers()).toEqual([])
  goOffline()
  expect(await getItemIdsWithModifiers()).toEqual([])
})

describe('when a change fails half-way', () => {
  test('a new group is not left without its options', async () => {
    await failNext(userId, 'POST', 'pos_modifier_options')
    await expect(createModifierGroup(milk)).rejects.toBeDefined()
    expect(await getModifierGroups()).toEqual([])
  })

  test('a group keeps its options', async () => {
    const group = await createModifierGroup(milk)
    const taken = { ...(await createModifierGroup(milk)).options[0]!, name: 'Almond' }
    await expect(replaceOptions(group, [taken])).rejects.toBeDefined()
    const stored = (await getModifierGroups()).filter(({ id }) => id === group.id)
    expect(optionsOf(stored)).toEqual([['Oat', 'Soy']])
  })

  test('an item keeps its groups', async () => {
    const { id } = await createModifierGroup(milk)
    await setItemModifierGroups(chai, [id])
    await expect(setItemModifierGroups(chai, [randomUUID()], [id])).rejects.toBeDefined()
    expect(await getModifierGroupsForItem(chai)).toMatchObject([{ name: 'Milk' }])
  })
})

test('offline, nothing can be changed', async () => {
  const group = await createModifierGroup(milk)
  const { id } = group
  goOffline()
  await expect(createModifierGroup(milk)).rejects.toBeDefined()
  await expect(replaceOptions(group, [])).rejects.toBeDefined()
  await expect(deleteModifierGroup(id)).rejects.toBeDefined()
  await expect(setItemModifierGroups(chai, [id])).rejects.toBeDefined()
  expect(optionsOf(await getModifierGroups())).toEqual([['Oat', 'Soy']])
})

test('when the backend fails, a read goes on with the copy', async () => {
  const { id } = await createModifierGroup(milk)
  await setItemModifierGroups(chai, [id])
  await failNext(userId, 'GET', 'pos_modifier_groups')
  expect(optionsOf(await getModifierGroups())).toEqual([['Oat', 'Soy']])
  await failNext(userId, 'GET', 'pos_item_modifier_groups')
  expect(optionsOf(await getModifierGroupsForItem(chai))).toEqual([['Oat', 'Soy']])
  await failNext(userId, 'GET', 'pos_item_modifier_groups')
  expect(await getItemIdsWithModifiers()).toEqual([chai])
})
