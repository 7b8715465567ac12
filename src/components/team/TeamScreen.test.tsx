/*
 * Drives the team screen as a user would, on a phone and on a tablet. The cases cover how the
 * search, the selected member and an open form affect each other, and what is shown when reads are
 * slow or there is neither a connection nor a copy.
 */
import { act, screen, waitFor } from '@testing-library/react-native'
import { BackHandler } from 'react-native'

import { holdReads } from '@test/late-answers'
import { alerts, answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'

import { teamService } from '@/services/domain/team-service'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { queryClient } from '@/services/platform/query-client'

import { TeamScreen } from './TeamScreen'

afterEach(() => act(goOnline))

test('a search narrows the list and leaves the details; a member without a role is no owner', async () => {
  await signInToShop()
  // Created without a job role, which must give the label "No role" and not "Owner".
  await teamService.createTeamMember({ preferred_name: 'Juma', email: 'j@harbour.tz', pin_code: '0001' })
  await workAs('manager', 'Max')
  await renderScreen(<TeamScreen />, { size: TABLET })
  await screen.findByText('No role • j@harbour.tz')
  await press(/^Max/)

  // Matches the email of Juma in spite of the capitals and drops Max from the list, while the
  // header below still shows Max.
  await fill('Search staff members...', 'HARBOUR')
  await waitFor(() => expect(screen.queryAllByRole('button', { name: /^Max/ }).length).toBe(0))
  screen.getByRole('header', { name: 'Max' })
  await fill('Search staff members...', 'nobody')
  await screen.findByText('No Staff Found')
  screen.getByText('Team Members')
})

test('on a phone Back asks before a begun member is dropped, and not for an untouched one', async () => {
  await signInToShop()
  await renderScreen(<TeamScreen />)
  const listen = jest.spyOn(BackHandler, 'addEventListener')
  await press('Add Member')
  await fill('Preferred name', 'Imani')
  // Calls the handler registered last, as the hardware Back button would.
  await act(async () => void listen.mock.lastCall![1]())
  expect((await answerAlert('Discard')).title).toBe('Discard changes?')
  await screen.findByText('Staff Details')

  await press('Go back')
  await press('Add Member')
  // The generated PIN has filled a field by now, and closing must still not ask, as the user typed
  // nothing.
  await waitFor(() => expect(screen.getByLabelText('Personal PIN').props.value).toHaveLength(4))
  await press('Close')
  await screen.findByText('Staff Details')
})

test('over a slow line, whoever was just hired is shown, and not the owner', async () => {
  await signInToShop()
  await renderScreen(<TeamScreen />)
  await press('Add Member')
  await fill('Preferred name', 'Neema')
  await waitFor(() => expect(screen.getByLabelText('Personal PIN').props.value).toHaveLength(4))
  // Reads are held until the checks are done, so the new member has to be shown without waiting
  // for a reread of the team.
  const release = holdReads()
  await press('Create team member')
  expect((await answerAlert()).title).toBe('Success')
  await screen.findByText('Staff Details')
  screen.getByRole('header', { name: 'Neema' })
  act(release)
})

test('offline without a copy it says so once, and does not show an empty team', async () => {
  await signInToShop()
  // The cache in memory and both tables on the device are emptied, so that offline there is no
  // source left.
  queryClient.clear()
  await safeExecuteQuery('DELETE FROM offline_team_members')
  await safeExecuteQuery('DELETE FROM offline_job_roles')
  goOffline()
  await renderScreen(<TeamScreen />, { size: TABLET })
  expect((await answerAlert()).message).toBe('Failed to load team data. Please try again.')
  // No second alert is waiting, although both members and roles are missing.
  expect(alerts()).toEqual([])
  expect(screen.queryByText(/Team Members/)).toBeNull()
})
