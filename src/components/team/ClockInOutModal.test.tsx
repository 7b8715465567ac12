/*
 * Tests the PIN pad in front of the register, with one member, PIN 1234, held in the offline
 * cache. Before each test the mocks are cleared, a session is set and the pad is drawn afresh, so
 * every test starts with no digit entered. Digits arrive either by the buttons or through the
 * hidden text field, and the count in the pad's label tells how many were taken.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import { Alert, Modal } from 'react-native'

import { Concealed } from '@/components/ui/layers'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { showSystemAlert } from '@/services/platform/device/system-alerts'
import { useTeamStore } from '@/store/useTeamStore'

import { aMember, aSession } from '@test/team'

import { ClockInOutModal } from './ClockInOutModal'

const ada = aMember({ pin_code: '1234' })
const onClose = jest.fn()
const onTeamMemberChanged = jest.fn()

const press = (...names: string[]) =>
  names.forEach((name) => fireEvent.press(screen.getByRole('button', { name })))
const entered = (count: number) => screen.getByLabelText(`${count} of 4 digits entered`)

beforeAll(() => teamSyncService.cacheTeamMembers([ada]))
beforeEach(async () => {
  jest.clearAllMocks()
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  useTeamStore.setState({ currentSession: aSession({ team_member_id: ada.id }), teamPinValidated: false })
  render(<ClockInOutModal visible onClose={onClose} onTeamMemberChanged={onTeamMemberChanged} />)
  // The close control shows until the check for team members has answered. Waiting for it to go
  // lets that answer settle before the test begins.
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Close' })).toBeNull())
})

test('a wrong PIN is told, the right one hands the register over', async () => {
  // 9, 9 and Delete leave one digit, and 8, 7, 6 make four. The 5 is one too many and must not be
  // counted.
  press('9', '9', 'Delete', '8', '7', '6', '5')
  entered(4)
  await screen.findByText('Invalid PIN - Please try again')
  entered(0)
  // A new digit takes the notice away. Deleting it again leaves the pad empty for the full PIN.
  press('1', 'Delete')
  expect(screen.queryByText('Invalid PIN - Please try again')).toBeNull()

  press('1', '2', '3', '4')
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(1))
  expect(onTeamMemberChanged).toHaveBeenCalledWith(expect.objectContaining({ id: ada.id }))
  expect(useTeamStore.getState().teamPinValidated).toBe(true)
})

test('the register beneath is concealed, not that a PIN is being looked up', async () => {
  // A promise that never settles keeps the lookup pending, so the loading sign stays up.
  jest.spyOn(teamSyncService, 'getCachedTeamMemberByPin').mockReturnValueOnce(new Promise(() => {}))
  // Removes the pad drawn before the test, so that only the one within `Concealed` is searched.
  screen.unmount()
  render(
    <Concealed value>
      <ClockInOutModal visible onClose={onClose} />
    </Concealed>,
  )
  press('9', '8', '7', '6')
  const shown = await screen.findAllByLabelText('Loading', { includeHiddenElements: true })
  expect(shown.at(-1)).toBeVisible()
})

const type = (text: string) => fireEvent.changeText(screen.getByTestId('hardware-digits'), text)

test('a keyboard types too', async () => {
  type('1')
  // The text field hands the x on as a digit, and the pad has to drop it. Had it been counted, the
  // single delete that '' causes would leave one digit instead of none.
  type('1x')
  type('')
  entered(0)
  for (const text of ['1', '12', '123', '1234']) type(text)
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(1))
})

test('a scanned code is nobody’s PIN, whatever it begins with', async () => {
  const code = '1234100000018'
  // Sends the growing text, one character more each time. The first four are the member's PIN, so
  // a pad that signed in at once on the fourth digit would close here.
  for (let end = 1; end <= code.length; end++) type(code.slice(0, end))
  await waitFor(() => entered(0))
  expect(screen.getByRole('button', { name: '1' })).toBeVisible()
  expect(onClose).not.toHaveBeenCalled()
  press('1', '2', '3', '4')
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(1))
})

test('where staff work, there is no other way out', () => {
  // Calls the modal's handler for the back gesture directly.
  act(() => screen.UNSAFE_getByType(Modal).props.onRequestClose())
  expect(onClose).not.toHaveBeenCalled()
  expect(screen.getByText('Enter passcode')).toBeVisible()
})

test('a notice that came before the pad was drawn is shown again, above it', () => {
  const alerts = jest.spyOn(Alert, 'alert').mockImplementation().mock.calls
  showSystemAlert('Success', 'Team member created successfully.')
  fireEvent(screen.UNSAFE_getByType(Modal), 'show')
  // The first alert comes from the call itself, the second from the modal's show event.
  expect(alerts.map(([title]) => title)).toEqual(['Success', 'Success'])
  // Answers the repeated alert through its first button.
  alerts[1]![2]![0]!.onPress!()
})
