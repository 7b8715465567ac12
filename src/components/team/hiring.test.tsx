import { act, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { hire, signInToShop, workAs } from '@test/shop'

import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { useTeamStore } from '@/store/useTeamStore'

import { CustomRoleModal } from './CustomRoleModal'
import { completeOwner } from './directory/members'
import { TeamMemberCreateScreen } from './TeamMemberScreens'
import { TeamScreen } from './TeamScreen'

afterEach(() => act(goOnline))

const roleForm = () => <CustomRoleModal visible onClose={jest.fn()} onCreated={jest.fn()} />

test('a member is hired with a custom role, clocks in offline and has its rights alone', async () => {
  const shop = await signInToShop()
  const { rerender } = await renderScreen(<TeamScreen />, { size: TABLET })
  await press('Add Member')
  await fill('Preferred name', 'Imani')
  await waitFor(() => expect(screen.getByLabelText('Personal PIN').props.value).toHaveLength(4))
  await fill('Personal PIN', '7351')
  await press(/^Permission set, /)
  await press('Create custom role')
  await fill('Role name', 'Runner')
  await press('TEAM read', 'switch')
  await press('Create role')
  await screen.findByRole('button', { name: 'Permission set, Runner' })
  await waitFor(() => expect(screen.queryByText('Create Custom Role')).toBeNull())
  await press('Create team member')
  expect(await answerAlert()).toMatchObject({ title: 'Success' })
  await screen.findByRole('button', { name: /^Imani/ })
  expect(await shop.read('team_members', { preferred_name: 'Imani' })).toMatchObject([{ pin_code: '7351' }])

  act(goOffline)
  await act(async () => expect(await clockInWithPin('7351')).not.toHaveProperty('error'))
  const { hasPermission } = useTeamStore.getState()
  expect([hasPermission('team', 'read'), hasPermission('team', 'create')]).toEqual([true, false])
  expect(screen.queryByRole('button', { name: 'Add Member' })).toBeNull()

  rerender(<TeamMemberCreateScreen />)
  await fill('Preferred name', 'Friend')
  await fill('Personal PIN', '7352')
  await press('Create team member')
  expect(await answerAlert()).toEqual({
    title: 'Access Denied',
    message: "You don't have permission to create team members.",
  })
})

test.each([
  { who: 'may only read the team', update: false },
  { who: 'may edit the team', update: true },
])("who $who never sees the owner's PIN", async ({ update }) => {
  const shop = await signInToShop()
  await shop.client.rpc('ensure_owner_team_member', { owner_user_id: shop.userId }).throwOnError()
  const colleague = await hire('cashier', 'Baraka')
  await workAs({ team: { read: true, update } })
  await renderScreen(<TeamScreen />, { size: TABLET })

  await press(/^Baraka/)
  await screen.findByText(update ? colleague.pin_code : '••••')
  await press(/Owner/)
  await screen.findByRole('header', { name: /^Olive/ })
  expect(screen.getByText('••••')).toBeTruthy()
})

test.each([
  { create: false, name: 'Runner', refusal: "You don't have permission to create roles." },
  { create: true, name: ' owner ', refusal: 'Only the business owner can create or give the Owner role.' },
])('the role "$name" is refused: $refusal', async ({ create, name, refusal }) => {
  const shop = await signInToShop()
  await workAs({ team: { read: true, create } })
  const before = await shop.read('job_roles')
  await renderScreen(roleForm())
  await fill('Role name', name)
  await press('Create role')
  expect(await answerAlert()).toMatchObject({ message: refusal })
  expect(await shop.read('job_roles')).toHaveLength(before.length)
})

test("the owner's last name is not shown twice", async () => {
  const shop = await signInToShop()
  await shop.client.rpc('ensure_owner_team_member', { owner_user_id: shop.userId }).throwOnError()
  const [owner] = await shop.read('team_members')
  const { preferred_name, last_name } = completeOwner(owner, { username: 'Olive Okoro' })
  expect(`${preferred_name} ${last_name}`.trim()).toBe('Olive Okoro')
})
