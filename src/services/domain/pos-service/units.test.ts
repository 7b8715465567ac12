import { goOffline, goOnline, openShop, readOutbox, failNext, signInNewOwner } from '@test/owner-session'
import { operator } from '@test/backend'

import { safeExecuteQuery } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { createDefaultUnitsForUser, initializeUserDefaultUnits } from './default-units'
import { SYSTEM_UNITS } from './system-units'
import {
  addSystemUnitToUser,
  addSystemUnitToUserCatalog,
  getAvailableSystemUnits,
  getSystemUnitsFromDB,
  initializeGlobalSystemUnits,
  removeUnitFromUserCatalog,
} from './unit-catalog'
import { createUnit, getUnits, updateUnit } from './units'

let userId: string

beforeEach(async () => {
  openShop()
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  userId = await signInNewOwner()
  for (const table of ['pos_units', 'system_units']) await safeExecuteQuery(`DELETE FROM ${table}`)
})
afterEach(goOnline)

const names = (units: readonly { name: string }[]) => units.map(({ name }) => name).sort()
const readStored = async () => (await supabase.from('pos_units').select('*').order('name')).data!
const tray = { name: 'Tray', abbreviation: 'tr', category: 'Custom', precision: 0 }

test('the units read online are there offline', async () => {
  const { id } = await createUnit({ ...tray, user_id: userId })
  await createUnit({ ...tray, name: 'Old', is_active: false, user_id: userId })
  expect(await getUnits(userId)).toMatchObject([{ id, precision: 0, is_system: false }])
  expect(await getUnits()).toEqual([])
  goOffline()
  expect(await getUnits(userId)).toMatchObject([{ id, precision: 0, is_system: false, is_active: true }])
})

describe.each([
  { why: 'online', isSent: true, arrange: async () => {} },
  { why: 'offline', isSent: false, arrange: async () => goOffline() },
  {
    why: 'not let through',
    isSent: false,
    arrange: async () => {
      await failNext(userId, 'POST', 'pos_units')
      await failNext(userId, 'POST', 'rpc/change_record')
    },
  },
])('$why', ({ isSent, arrange }) => {
  test('a unit is created and changed', async () => {
    const existing = await createUnit({ ...tray, user_id: userId })
    const id = randomUUID()
    await arrange()
    expect(await createUnit({ ...tray, id, name: 'Crate', user_id: userId })).toMatchObject({ id })
    expect(await updateUnit(existing.id, { loaded: {}, changed: { precision: 2 } })).toMatchObject({
      name: 'Tray',
      precision: 2,
    })
    const waiting = [
      { table_name: 'pos_units', operation: 'insert', record_id: id, data: { name: 'Crate' } },
      { table_name: 'pos_units', operation: 'update', record_id: existing.id, data: { precision: 2 } },
    ]
    expect(await readOutbox()).toMatchObject(isSent ? [] : waiting)
    jest.restoreAllMocks()
    expect(names(await readStored())).toEqual(isSent ? ['Crate', 'Tray'] : ['Tray'])
  })
})

test('a unit that was removed elsewhere is not said to be changed', async () => {
  const { id } = await createUnit({ ...tray, user_id: userId })
  await supabase.from('pos_units').delete().eq('id', id)
  await expect(updateUnit(id, { loaded: {}, changed: { precision: 2 } })).rejects.toMatchObject({
    code: 'PT410',
  })
  expect(await readOutbox()).toEqual([])
})

test('a unit of everybody is changed on this device, and stays on offer there', async () => {
  const shared = { ...tray, id: randomUUID(), user_id: null, is_system: true }
  await operator().from('pos_units').insert(shared).throwOnError()
  await getUnits(userId)
  await updateUnit(shared.id, { loaded: { precision: 0 }, changed: { precision: 2 } })
  await operator().from('pos_units').delete().eq('id', shared.id).throwOnError()
  goOffline()
  expect(await getUnits(userId)).toMatchObject([{ id: shared.id, precision: 2 }])
})

test('an id that is none is replaced', async () => {
  const { id } = await createUnit({ ...tray, id: 'temp-1', user_id: userId })
  expect(await readStored()).toMatchObject([{ id }])
})

test('a unit that still waits to be sent is changed behind its making', async () => {
  goOffline()
  const { id } = await createUnit({ ...tray, user_id: userId })
  jest.restoreAllMocks()
  expect(await updateUnit(id, { loaded: {}, changed: { precision: 2 } })).toMatchObject({ id, precision: 2 })
  expect((await readOutbox()).map(({ operation, data }) => [operation, data?.precision])).toEqual([
    ['insert', 0],
    ['update', 2],
  ])
})

test('an older edit that still waits goes before a newer change', async () => {
  const { id } = await createUnit({ ...tray, user_id: userId })
  goOffline()
  await updateUnit(id, { loaded: {}, changed: { precision: 1 } })
  jest.restoreAllMocks()
  await updateUnit(id, { loaded: {}, changed: { precision: 2 } })
  expect((await readOutbox()).map(({ data }) => data?.precision)).toEqual([1, 2])
})

test('the system units come from the backend, else from the app itself', async () => {
  expect(names(await getSystemUnitsFromDB())).toEqual(names([...SYSTEM_UNITS, { name: 'Service' }]))
  goOffline()
  const builtIn = await getSystemUnitsFromDB()
  expect(builtIn).toHaveLength(31)
  expect(builtIn[0]).toMatchObject({ id: 'fallback-0', name: 'Per Item', precision: 0, user_id: '' })
})

test.each([
  { why: 'online', arrange: () => {}, waiting: [] },
  { why: 'offline', arrange: goOffline, waiting: ['insert', 'insert', 'delete'] },
])('a system unit is added once, and removed: $why', async ({ arrange, waiting }) => {
  const kilogram = SYSTEM_UNITS.find(({ name }) => name === 'Kilogram')!
  arrange()
  const { id } = (await getSystemUnitsFromDB()).find(({ name }) => name === 'Gram')!
  const added = await addSystemUnitToUser(kilogram, userId)
  expect(added).toMatchObject({ success: true, unit: { name: 'Kilogram', user_id: userId, precision: 3 } })
  expect(await addSystemUnitToUser({ ...kilogram, name: 'KILOGRAM' }, userId)).toEqual({
    success: false,
    error: 'Unit "KILOGRAM" already exists',
  })
  await addSystemUnitToUserCatalog(id!, userId)
  await expect(addSystemUnitToUserCatalog(id!, userId)).rejects.toThrow(
    'Unit "Gram" already exists in your catalog',
  )
  await expect(addSystemUnitToUserCatalog(randomUUID(), userId)).rejects.toThrow(/not found$/)
  expect(names(await getUnits(userId))).toEqual(['Gram', 'Kilogram'])
  const available = names(await getAvailableSystemUnits(userId))
  expect(available).toContain('Pound')
  expect(available).not.toContain('Gram')

  const own = added.success ? added.unit.id : ''
  expect(await removeUnitFromUserCatalog(own, randomUUID())).toBe(true)
  expect(await getUnits(userId)).toHaveLength(2)
  expect(await removeUnitFromUserCatalog(own, userId)).toBe(true)
  expect(names(await getUnits(userId))).toEqual(['Gram'])
  expect((await readOutbox()).map(({ operation }) => operation)).toEqual(waiting)
})

test('a refusal of the backend is told', async () => {
  const { id } = await createUnit({ ...tray, user_id: userId })
  await failNext(userId, 'POST', 'pos_units')
  await failNext(userId, 'DELETE', 'pos_units')
  expect(await addSystemUnitToUser(SYSTEM_UNITS[0]!, userId)).toMatchObject({ success: false })
  expect(await removeUnitFromUserCatalog(id, userId)).toBe(false)
  expect(names(await getUnits(userId))).toEqual(['Tray'])
})

test('an account gets its first units once, however many ask', async () => {
  const [first, second] = await Promise.all([
    createDefaultUnitsForUser(userId),
    createDefaultUnitsForUser(userId),
  ])
  expect(second).toEqual(first)
  await initializeUserDefaultUnits(userId)
  expect(names(await readStored())).toEqual(['Box', 'Grams', 'Kilogram', 'Liter', 'Per Item', 'Piece'])
})

test('a new account gets the usual system units as its own', async () => {
  await initializeUserDefaultUnits(userId)
  const stored = await readStored()
  expect(stored).toHaveLength(12)
  expect(stored).toContainEqual(expect.objectContaining({ name: 'Hour', user_id: userId, is_system: false }))
})

test('an owner cannot add units for everybody; this device has them', async () => {
  expect(await initializeGlobalSystemUnits()).toBe(true)
  expect(await readStored()).toEqual([])
  goOffline()
  expect(names(await getUnits(userId))).toEqual(names(SYSTEM_UNITS))
})
