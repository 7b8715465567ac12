import { goOffline, goOnline, openShop, failNext, signInNewOwner } from '@test/owner-session'

import { safeExecuteQuery } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import { changesBetween } from '@/utils/changes'

import {
  bulkUpdateCategoryDepartment,
  bulkUpdateItemDepartment,
  bulkUpdateTeamMemberDepartment,
  createDepartment,
  deleteDepartment,
  getDepartmentById,
  getDepartmentDetails,
  getDepartments,
  getDepartmentsWithCounts,
  updateDepartment,
} from './department-service'
import { getItems } from './pos-service/items'

let userId: string
let harbour: string
let market: string

type Table = 'pos_locations' | 'pos_items' | 'pos_categories' | 'team_members'

async function add(table: Table, row: object): Promise<string> {
  const { data } = await supabase
    .from(table)
    .insert(row as never)
    .select('id')
    .single()
    .throwOnError()
  return data.id
}

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  userId = await signInNewOwner()
  harbour = await add('pos_locations', { name: 'Harbour', is_default: true })
  market = await add('pos_locations', { name: 'Market' })
  openShop(harbour)
})
afterEach(goOnline)

const toBar = changesBetween({ name: 'Kitchen' }, { name: 'Bar' })

let pin = 1000
const addMember = (preferred_name: string, fields: object = {}) =>
  add('team_members', { preferred_name, pin_code: String(pin++), ...fields })

test('departments belong to the location where they are made, and move with an edit', async () => {
  const { id } = await createDepartment({ name: 'Kitchen' })
  expect(await getDepartments()).toMatchObject([
    { id, name: 'Kitchen', user_id: userId, location_id: harbour, is_active: true },
  ])
  openShop(market)
  expect(await getDepartments()).toEqual([])
  expect(await updateDepartment(id, toBar)).toMatchObject({ name: 'Bar', location_id: market })
  // A location of nobody: the department goes to the owner's default one.
  openShop()
  expect(await createDepartment({ name: 'Pastry' })).toMatchObject({ location_id: harbour })
})

test('a location that cannot be read moves nothing to another one', async () => {
  openShop(market)
  const { id } = await createDepartment({ name: 'Kitchen' })
  await failNext(userId, 'GET', 'pos_locations')
  await expect(updateDepartment(id, toBar)).rejects.toThrow()
  await failNext(userId, 'GET', 'pos_locations')
  await expect(createDepartment({ name: 'Grill' })).rejects.toThrow()
  expect(await getDepartments()).toMatchObject([{ id, name: 'Kitchen', location_id: market }])
})

test('a department that is sent again under its id is stored once', async () => {
  const { id } = await createDepartment({ name: 'Bar' })
  await createDepartment({ id, name: 'Pub' })
  expect(await getDepartments()).toMatchObject([{ id, name: 'Pub' }])
})

test('a list with counts is there offline, too', async () => {
  const { id } = await createDepartment({ name: 'Kitchen' })
  await createDepartment({ name: 'Bar' })
  const here = { department_id: id, location_id: harbour }
  await add('pos_items', { name: 'Ugali', ...here })
  await add('pos_items', { name: 'Old', ...here, is_active: false })
  await add('pos_items', { name: 'Chai', ...here, location_id: market })
  await addMember('Amina', here)
  await addMember('Baraka', { ...here, location_id: market })
  const wanted = [
    { name: 'Bar', itemCount: 0, teamMemberCount: 0 },
    { name: 'Kitchen', itemCount: 1, teamMemberCount: 1 },
  ]
  expect(await getDepartmentsWithCounts()).toMatchObject(wanted)
  expect(await getDepartmentsWithCounts(true)).toMatchObject([{}, { itemCount: 2, teamMemberCount: 1 }])

  await getItems()
  for (const location of [harbour, market]) {
    await safeExecuteQuery(
      'INSERT INTO offline_team_members (id, department_id, location_id) VALUES (?, ?, ?)',
      [randomUUID(), id, location],
    )
  }
  goOffline()
  expect(await getDepartmentsWithCounts()).toMatchObject(wanted)
  expect(await getDepartments()).toMatchObject([
    { name: 'Bar', is_active: true, is_default: false },
    { name: 'Kitchen' },
  ])
})

test('the details hold what belongs to the department here', async () => {
  const { id } = await createDepartment({ name: 'Kitchen' })
  const [hot, soups, elsewhere] = [
    await add('pos_categories', { name: 'Hot', location_id: harbour }),
    await add('pos_categories', { name: 'Soups', location_id: harbour }),
    await add('pos_categories', { name: 'Elsewhere', location_id: market }),
  ]
  const ugali = await add('pos_items', { name: 'Ugali', category_id: hot, location_id: harbour })
  await add('pos_items', { name: 'Broth', category_id: soups, location_id: harbour })
  await add('pos_items', { name: 'Stew', category_id: elsewhere, location_id: harbour })
  await supabase.from('pos_variations').insert([
    { item_id: ugali, name: 'Large' },
    { item_id: ugali, name: 'Old', is_active: false },
  ])
  const members = [
    await addMember('Amina', { location_id: harbour }),
    await addMember('Baraka', { location_id: market }),
    await addMember('Chiku'),
    await addMember('Owner', { location_id: market, user_id: userId }),
  ]
  await bulkUpdateCategoryDepartment([hot, soups, elsewhere], id)
  await bulkUpdateItemDepartment([ugali], id)
  await bulkUpdateTeamMemberDepartment(members, id)

  expect(await getDepartmentDetails(id)).toMatchObject({
    department: { name: 'Kitchen' },
    categories: [{ name: 'Hot' }, { name: 'Soups' }],
    items: [
      { name: 'Ugali', category: { name: 'Hot' }, variations: [{ name: 'Large' }] },
      { name: 'Broth', category: { name: 'Soups' } },
    ],
    teamMembers: [{ preferred_name: 'Amina' }, { preferred_name: 'Chiku' }, { preferred_name: 'Owner' }],
  })
  await expect(getDepartmentDetails(randomUUID())).rejects.toThrow('Department not found')
  expect(await getDepartmentById(randomUUID())).toBeNull()
})

test('more members than fit into one request are assigned', async () => {
  const { id } = await createDepartment({ name: 'Kitchen' })
  const items = Array.from({ length: 250 }, (_, index) => ({ id: randomUUID(), name: `Item ${index}` }))
  await supabase.from('pos_items').insert(items).throwOnError()
  await bulkUpdateItemDepartment(
    items.map((item) => item.id),
    id,
  )
  const { count } = await supabase
    .from('pos_items')
    .select('id', { count: 'exact', head: true })
    .eq('department_id', id)
  expect(count).toBe(250)
})

test('a deleted department is gone, also when it was the last one', async () => {
  const { id } = await createDepartment({ name: 'Kitchen' })
  await getDepartments()
  await deleteDepartment(id)
  expect(await getDepartments()).toEqual([])
  expect(await getDepartmentsWithCounts()).toEqual([])
  expect(await getDepartmentById(id)).toMatchObject({ is_active: false })
})

test.each([
  { why: 'offline', arrange: async () => goOffline() },
  {
    why: 'refused',
    arrange: async () => {
      await failNext(userId, 'POST', 'pos_departments')
      await failNext(userId, 'PATCH', 'pos_departments')
      await failNext(userId, 'POST', 'rpc/change_record')
      await failNext(userId, 'PATCH', 'pos_items')
      await failNext(userId, 'GET', 'pos_departments')
    },
  },
])('without the backend nothing is changed, and the copy is shown: $why', async ({ arrange }) => {
  const { id } = await createDepartment({ name: 'Kitchen' })
  await getDepartments()
  await arrange()
  await expect(createDepartment({ name: 'Bar' })).rejects.toBeDefined()
  await expect(updateDepartment(id, toBar)).rejects.toBeDefined()
  await expect(deleteDepartment(id)).rejects.toBeDefined()
  await expect(bulkUpdateItemDepartment([randomUUID()], id)).rejects.toBeDefined()
  expect(await getDepartments()).toMatchObject([{ id, name: 'Kitchen' }])
})
