/*
 * Walks through hiring on the team screen: a member is created with a role made on the spot,
 * clocks in by PIN and is then held to that role. The steps of this test build on each other,
 * since the PIN saved online is the one used offline. A second test checks the name that
 * `completeOwner` gives the owner.
 */
import { act, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { useTeamStore } from '@/store/useTeamStore'

import { completeOwner } from './directory/members'
import { TeamMemberCreateScreen } from './TeamMemberScreens'
import { TeamScreen } from './TeamScreen'

// The first test ends offline, which must not reach the next one.
afterEach(() => act(goOnline))

test('a member is hired with a custom role, clocks in offline and has its rights alone', async () => {
  const shop = await signInToShop()
  const { rerender } = await renderScreen(<TeamScreen />, { size: TABLET })
  await press('Add Member')
  await fill('Preferred name', 'Imani')
  // A new form asks for a free PIN when it opens. Its four digits have to be there before the test
  // types its own.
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
  // The role was given the one switch, TEAM read, so creating stays refused.
  expect([hasPermission('team', 'read'), hasPermission('team', 'create')]).toEqual([true, false])
  expect(screen.queryByRole('button', { name: 'Add Member' })).toBeNull()

  // With the button gone, the form is opened directly: its save has to refuse by itself.
  rerender(<TeamMemberCreateScreen />)
  await fill('Preferred name', 'Friend')
  await fill('Personal PIN', '7352')
  await press('Create team member')
  expect(await answerAlert()).toEqual({
    title: 'Access Denied',
    message: "You don't have permission to create team members.",
  })
})

test("the owner's last name is not shown twice", async () => {
  const shop = await signInToShop()
  await shop.client.rpc('ensure_owner_team_member', { owner_user_id: shop.userId }).throwOnError()
  const [owner] = await shop.read('team_members')
  // The username holds both names, so a last name added once more would give "Olive Okoro Okoro".
  const { preferred_name, last_name } = completeOwner(owner, { username: 'Olive Okoro' })
  expect(`${preferred_name} ${last_name}`.trim()).toBe('Olive Okoro')
})
