import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'

import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { changesBetween } from '@/utils/changes'

import { archiveTax, createTax, getTaxes, getTaxItems, updateTax } from './tax-service'

let userId: string
let chai: string
let ugali: string

beforeAll(async () => {
  userId = await signInNewOwner()
  const { data } = await supabase
    .from('pos_items')
    .insert([{ name: 'Chai' }, { name: 'Ugali' }])
    .select('id')
    .throwOnError()
  ;[chai, ugali] = data.map(({ id }) => id) as [string, string]
})
beforeEach(() => {
  openShop()
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(goOnline)

const vat = { name: ' VAT ', rate: 18, applyToAll: true, collectionMethod: 'inclusive' } as const
const levy = { name: 'Levy', rate: 1.5, applyToAll: false, collectionMethod: 'additive' } as const

const toAll = { applyToAll: true, itemIds: [] as string[] }
const onItems = (...itemIds: string[]) => ({ applyToAll: false, itemIds })

/** Name and rate of each tax, and the items of those that do not apply to all. */
const readCharged = async () => {
  const items = await getTaxItems()
  const itemsOf = (taxId: string) =>
    items.filter(({ tax_id }) => tax_id === taxId).map(({ item_id }) => (item_id === chai ? 'chai' : 'ugali'))
  const taxes = await getTaxes()
  return Object.fromEntries(
    taxes.map(({ id, name, rate, apply_to_all }) => [
      `${name} ${rate}`,
      apply_to_all ? 'all' : itemsOf(id).sort(),
    ]),
  )
}

test('taxes are charged alike online and offline, also when one is changed or gone', async () => {
  const all = await createTax(vat)
  const some = await createTax({ ...levy, itemIds: [chai, ugali] })
  expect(all).toMatchObject({ name: 'VAT', collection_method: 'inclusive', is_active: true, user_id: userId })
  const check = async (wanted: object) => {
    expect(await readCharged()).toEqual(wanted)
    goOffline()
    expect(await readCharged()).toEqual(wanted)
    await goOnline()
  }
  await check({ 'VAT 18': 'all', 'Levy 1.5': ['chai', 'ugali'] })

  await updateTax(
    some.id,
    changesBetween({ rate: 1.5, ...onItems(chai, ugali) }, { rate: 2, ...onItems(ugali) }),
  )
  await archiveTax(all.id)
  await check({ 'Levy 2': ['ugali'] })
  expect(await getTaxes(true)).toMatchObject([{ name: 'Levy' }, { name: 'VAT', is_active: false }])

  await updateTax(some.id, changesBetween(onItems(ugali), toAll))
  await check({ 'Levy 2': 'all' })
  expect(await getTaxItems()).toEqual([])
  openShop()
  await check({})
})

test('a change is charged also when the network ends right after it', async () => {
  const readOffline = async () => {
    goOffline()
    const charged = await readCharged()
    await goOnline()
    return charged
  }
  const { id } = await createTax({ ...levy, itemIds: [chai] })
  expect(await readOffline()).toEqual({ 'Levy 1.5': ['chai'] })
  await updateTax(id, changesBetween({ rate: 1.5, ...onItems(chai) }, { rate: 2, ...onItems(ugali) }))
  expect(await readOffline()).toEqual({ 'Levy 2': ['ugali'] })
  await archiveTax(id)
  expect(await readOffline()).toEqual({})
})

test('over a dead link, the copy answers before the customer grows impatient', async () => {
  await createTax(vat)
  await getTaxes()
  await failNext(userId, 'POST', 'rpc/sum_lists', 'hang')
  jest.useFakeTimers({ doNotFake: ['nextTick', 'setImmediate'] })
  const taxes = getTaxes()
  await jest.advanceTimersByTimeAsync(2000)
  expect(await taxes).toMatchObject([{ name: 'VAT' }])
  await jest.advanceTimersByTimeAsync(20_000) // ends the request
  jest.useRealTimers()
})

test('while the reachability is not known, the copy answers', async () => {
  await supabase.from('pos_taxes').insert({ name: 'Unseen', location_id: openShop() }).throwOnError()
  reportNetworkState({ isConnected: true, isInternetReachable: null })
  expect(await getTaxes()).toEqual([])
})

test('a tax without a method is additive, and applies to all', async () => {
  await supabase.from('pos_taxes').insert({ name: 'Old', collection_method: null, location_id: openShop() })
  expect(await getTaxes()).toMatchObject([{ collection_method: 'additive', apply_to_all: true, rate: 0 }])
})

describe('when a change fails half-way', () => {
  test('a new tax is not left without its items', async () => {
    await failNext(userId, 'POST', 'pos_tax_items')
    await expect(createTax({ ...levy, itemIds: [chai] })).rejects.toBeDefined()
    expect(await getTaxes(true)).toEqual([])
  })

  test('a tax on everything does not become one on nothing', async () => {
    const { id } = await createTax(vat)
    await expect(updateTax(id, changesBetween(toAll, onItems(randomUUID())))).rejects.toBeDefined()
    expect(await readCharged()).toEqual({ 'VAT 18': 'all' })
  })

  test('a tax on some items keeps them', async () => {
    const { id } = await createTax({ ...levy, itemIds: [chai] })
    await expect(updateTax(id, changesBetween(onItems(chai), onItems(randomUUID())))).rejects.toBeDefined()
    expect(await readCharged()).toEqual({ 'Levy 1.5': ['chai'] })
  })
})

test('offline, nothing can be changed', async () => {
  const { id } = await createTax(vat)
  await getTaxes()
  goOffline()
  await expect(createTax(vat)).rejects.toBeDefined()
  await expect(updateTax(id, changesBetween({ rate: 18 }, { rate: 1.5 }))).rejects.toBeDefined()
  await expect(archiveTax(id)).rejects.toBeDefined()
  expect(await readCharged()).toEqual({ 'VAT 18': 'all' })
})

test('a tax that is gone cannot be changed', async () => {
  await expect(updateTax(randomUUID(), changesBetween({ rate: 18 }, { rate: 16 }))).rejects.toMatchObject({
    message: 'This was deleted meanwhile. It cannot be changed any more.',
  })
})
