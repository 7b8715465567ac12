/*
 * Runs job roles through `teamService`: storing, editing, deleting, and adding the built-in ones.
 * Each test signs in a new owner, so roles from one test do not appear in the list of another.
 */
import { goOnline, signInNewOwner } from '@test/owner-session'

import { supabase } from '@/services/platform/supabase'
import { changesBetween } from '@/utils/changes'

import { teamService } from './index'

let ownerId: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  ownerId = await signInNewOwner()
})
afterEach(goOnline)

const names = async () => (await teamService.getJobRoles()).map(({ name }) => name)

test('a role is stored with complete rights, and an edit of its name leaves them alone', async () => {
  const { id } = await teamService.createJobRole({ name: 'Barista', permissions: { pos: { update: true } } })
  const renamed = await teamService.updateJobRole(id, { loaded: {}, changed: { name: 'Head barista' } })
  // Only `pos.update` was passed in. The level and the other rights seen here were filled in on
  // creation and survive the new name.
  expect(renamed).toMatchObject({
    name: 'Head barista',
    level: 10,
    permissions: { pos: { update: true, void_ticket: true, delete: false }, team: { read: false } },
  })
  expect(await teamService.getJobRoleById(id)).toEqual(renamed)
  await teamService.deleteJobRole(id)
  expect(await teamService.getJobRoleById(id)).toBeNull()
})

test('a new name leaves alone what a colleague has taken from the role meanwhile', async () => {
  const opened = await teamService.createJobRole({ name: 'Barista', permissions: { pos: { read: true } } })
  const permissions = { pos: { read: false } }
  // Written straight to the table, past the service, so that `opened` is out of date when the edit
  // below is made from it.
  await supabase.from('job_roles').update({ permissions, level: 5 }).eq('id', opened.id).throwOnError()
  const edit = changesBetween({ name: opened.name }, { name: 'Head barista' })
  expect(await teamService.updateJobRole(opened.id, edit)).toMatchObject({
    name: 'Head barista',
    level: 5,
    permissions,
  })
  await teamService.deleteJobRole(opened.id)
  await expect(teamService.updateJobRole(opened.id, edit)).rejects.toThrow(/deleted meanwhile/)
})

test('built-in roles are added where they are missing', async () => {
  // The spaces and the small letter are deliberate: the role must still count as the built-in one.
  await teamService.createJobRole({ name: ' manager ', level: 80 })
  await teamService.ensureBuiltInRoles(ownerId)
  // The second call must find nothing missing and add no duplicates.
  await teamService.ensureBuiltInRoles(ownerId)
  expect(await names()).toEqual(['Owner', ' manager ', 'Cashier', 'Sales Associate'])
})
