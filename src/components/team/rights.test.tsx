/*
 * Checks that an operator cannot gain rights, or get rid of somebody with more of them, by way of
 * the team. The first test calls `teamService` directly, the later ones go through the screens,
 * which also have to hide PINs and lock fields. `openShopAs` sets the scene where the operator's
 * role matters. Where something must be refused, the stored rows are compared too, since an error
 * alone does not prove that nothing was written.
 */
import { screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'

import { teamService } from '@/services/domain/team-service'
import type { TeamMember } from '@/types/team'

import { CustomRoleModal } from './CustomRoleModal'
import { TeamMemberEditModal } from './TeamMemberEditModal'
import { TeamMemberCreateScreen } from './TeamMemberScreens'
import { TeamScreen } from './TeamScreen'

// How a member might become more than that

const everythingOnTeam = { create: true, read: true, update: true, delete: true }
/**
 * Has every right to the team but none to the settings, so being allowed to edit members is not
 * enough for what the table below tries.
 */
const SUPERVISOR = { team: everythingOnTeam, pos: { read: true } }

interface Scene {
  /**
   * The operator, in whose name the attempts are made.
   */
  self: TeamMember
  /** Who has more than any of the operators. */
  boss: TeamMember
  /**
   * Has no more than `pos` read, so with Frida it is the gift that goes too far, not the person.
   */
  friend: TeamMember
  /**
   * Throws for a name that no role has, so a misspelt one fails the test and does not pass for a
   * refusal.
   */
  roleId: (name: string) => string
}

/**
 * Goes straight to the service, so no check in a form can be what refuses.
 */
const change = (id: string, changed: object) => teamService.updateTeamMember(id, { loaded: {}, changed })
const hireAs = (name: string, job_role_id: string) =>
  teamService.createTeamMember({ preferred_name: name, pin_code: '9473', job_role_id })

/**
 * The key says what would be gained and is also what the test reports. The values are functions
 * because the ids exist only once the shop is open, and because nothing may run before the loop
 * calls it.
 */
const ATTEMPTS: Record<string, (scene: Scene) => Promise<unknown>> = {
  'a better role for oneself': ({ self, roleId }) => change(self.id, { job_role_id: roleId('Owner') }),
  'grants beside the own role': ({ self }) =>
    change(self.id, { permissions: { override_mode: 'member', settings: { delete: true } } }),
  "a friend's better role": ({ friend, roleId }) => change(friend.id, { job_role_id: roleId('Owner') }),
  'grants for a friend': ({ friend }) =>
    change(friend.id, { permissions: { override_mode: 'member', settings: { delete: true } } }),
  'a new member with a better role': ({ roleId }) => hireAs('Eve', roleId('Owner')),
  "a PIN for the boss's name": ({ boss }) => change(boss.id, { pin_code: '9474' }),
  "the boss's PIN by mail": ({ boss }) => change(boss.id, { email: 'eve@example.com' }),
  'a business without the boss': ({ boss }) => teamService.toggleTeamMemberStatus(boss.id, false),
  'a boss who is no more': ({ boss }) => teamService.deleteTeamMember(boss.id),
  'a boss with a lesser role': ({ boss }) => change(boss.id, { job_role_id: null }),
  'a new role with a right more': () =>
    teamService.createJobRole({ name: 'Runner', level: 1, permissions: { settings: { delete: true } } }),
  'a new role of a higher level': () => teamService.createJobRole({ name: 'Chief', level: 99 }),
  'a new role that is called as the owner': () => teamService.createJobRole({ name: ' owner', level: 1 }),
  'more in the own role': ({ self }) =>
    teamService.updateJobRole(self.job_role_id!, { loaded: {}, changed: { level: 100 } }),
}

/**
 * Beatrice and Frida are hired before `workAs` puts Selma to work, whose role may not allow
 * hiring. Beatrice has the supervisor's rights and `settings` delete on top.
 */
async function openShopAs(role: Parameters<typeof hire>[0]): Promise<Scene & { shop: Shop }> {
  const shop = await signInToShop()
  const boss = await hire({ ...SUPERVISOR, settings: { delete: true } }, 'Beatrice')
  const friend = await hire({ pos: { read: true } }, 'Frida')
  const self = await workAs(role, 'Selma')
  // Read once: `roleId` does not know a role that is created later.
  const roles = await teamService.getJobRoles()
  return { shop, boss, friend, self, roleId: (name) => roles.find((role) => role.name === name)!.id }
}

beforeEach(() => void jest.spyOn(console, 'error').mockImplementation())
afterEach(() => jest.restoreAllMocks())

test.each([
  { who: 'a manager', role: 'manager' as const },
  { who: 'a cashier', role: 'cashier' as const },
  { who: 'a custom role with every right to the team', role: SUPERVISOR },
])('$who becomes no more than that', async ({ role }) => {
  const { shop, ...scene } = await openShopAs(role)
  // The attempts aim at members and at roles, so both tables are compared.
  const readStaff = () => Promise.all(['team_members', 'job_roles'].map((table) => shop.read(table)))
  const before = await readStaff()
  const refused: string[] = []
  // One after the other, so that `refused` keeps the order of the table, on which the comparison
  // below depends.
  for (const [name, attempt] of Object.entries(ATTEMPTS)) {
    // Only a refusal over rights is counted. An attempt that succeeds, or fails for another
    // reason, is missing from `refused`.
    await attempt(scene).catch(
      (error: Error) => /you do not have|your own/.test(error.message) && refused.push(name),
    )
  }
  // Comparing the names and not their number shows which attempt got through.
  expect(refused).toEqual(Object.keys(ATTEMPTS))
  expect(await readStaff()).toEqual(before)
})

test('who may edit the team finds the own role locked, and gives others no more than it has', async () => {
  const { shop } = await openShopAs(SUPERVISOR)
  const { rerender } = await renderScreen(<TeamScreen />, { size: TABLET })
  await press(/^Selma/)
  await press('Edit Member')
  // The right to edit the team opens the form, but not the role of the operator's own record.
  expect(await screen.findByRole('button', { name: /^Permission set, / })).toBeDisabled()

  rerender(<TeamMemberCreateScreen />)
  await press(/^Permission set/)
  await waitFor(() => expect(screen.getAllByRole('radio')).toHaveLength(2)) // Selma's own and Frida's
  // The roles with more rights are left out of the list altogether, not shown and refused later.
  expect(screen.queryAllByRole('radio', { name: /Owner|Manager|Cashier|Sales/ })).toEqual([])
  const before = await shop.read('job_roles')
  await press('Create custom role')
  await fill('Role name', 'Runner')
  // The supervisor has nothing in the settings, so even reading them is a right more.
  await press('SETTINGS read', 'switch')
  await press('Create role')
  await screen.findByText(/rights or a level that you do not have/)
  // A role that was stored in spite of the message would make the list one longer.
  expect(await shop.read('job_roles')).toHaveLength(before!.length)
})

test('who may not create members creates no roles', async () => {
  const { shop } = await openShopAs({ team: { read: true } })
  const before = await shop.read('job_roles')
  // Rendered by itself, past the question that `RoleField` asks before opening it, so the modal
  // has to refuse on its own.
  await renderScreen(<CustomRoleModal visible onClose={jest.fn()} onCreated={jest.fn()} />)
  await fill('Role name', 'Runner')
  await press('Create role')
  expect((await answerAlert()).message).toBe("You don't have permission to create roles.")
  expect(await shop.read('job_roles')).toHaveLength(before!.length)
})

test("a member's PIN is dots until its eye is pressed, and has no eye for who has fewer rights", async () => {
  const { friend } = await openShopAs(SUPERVISOR)
  await renderScreen(<TeamScreen />, { size: TABLET })
  await press(/^Frida/)
  await press('Show PIN')
  screen.getByText(friend.pin_code)

  // Beatrice has a right that Selma lacks. The second pattern finds Selma's own row, whose PIN
  // stays hidden too.
  for (const name of [/^Beatrice/, /\(You\)/]) {
    await press(name)
    // Frida's PIN was left in clear, so dots mean that the details have moved on to the next
    // member.
    await waitFor(() => expect(screen.queryAllByText('••••')).toHaveLength(1))
    expect(screen.queryByRole('button', { name: 'Show PIN' })).toBeNull()
  }
})

test('the team opens with the PIN of the owner hidden, from the owner as well', async () => {
  const shop = await signInToShop()
  const [{ id, pin_code }] = (await shop.read('team_members'))!
  const { rerender } = await renderScreen(<TeamScreen />, { size: TABLET })
  // Waiting for the dots first matters: before the details are there, the PIN would be absent for
  // the wrong reason.
  await screen.findByText('••••')
  expect(screen.queryByText(pin_code)).toBeNull()
  await press('Show PIN')
  screen.getByText(pin_code)

  // The eye pressed in the details does not count here: the form has its own, which starts closed.
  rerender(<TeamMemberEditModal memberId={id} onClose={jest.fn()} />)
  const field = await screen.findByLabelText('Personal PIN')
  // The form does hold the real PIN, and only `secureTextEntry` covers it. For somebody without
  // the rights the value itself would be dots.
  expect(field.props).toMatchObject({ value: pin_code, secureTextEntry: true })
  await press('Show PIN')
  expect(screen.getByLabelText('Personal PIN').props.secureTextEntry).toBe(false)
})

test('the details name the location of a member who works at one', async () => {
  const shop = await signInToShop()
  await teamService.createTeamMember({ preferred_name: 'Ada', pin_code: '9475' })
  // Added straight to the table and with no location named, whereas Ada comes through the service.
  // The two rows give the two texts expected below.
  await shop.add('team_members', { preferred_name: 'Zuri', pin_code: '9476' })
  await renderScreen(<TeamScreen />, { size: TABLET })
  await press(/^Ada/)
  await screen.findByText('Market Street')
  await press(/^Zuri/)
  await screen.findByText('All active locations')
})
