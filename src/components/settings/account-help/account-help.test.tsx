import { goOnline } from '@test/owner-session'
import { answerAlert } from '@test/notices'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { act, fireEvent, screen } from '@testing-library/react-native'
import { Linking } from 'react-native'

import { DeleteAccountScreen } from '@/components/settings/DeleteAccountScreen'
import { HelpScreen } from '@/components/settings/HelpScreen'
import { settings } from '@/constants/settings'
import { reportNetworkState } from '@/services/platform/device/network-state.node'

let openURL: jest.SpyInstance
beforeEach(() => {
  settings.supportEmail = 'help@example.com'
  openURL = jest.spyOn(Linking, 'openURL').mockReset().mockResolvedValue(true)
})
afterEach(goOnline)

async function confirmDeletion() {
  await press('Delete')
  await act(async () => void fireEvent.press(screen.getAllByText('Delete').at(-1)!))
  return answerAlert()
}

test('confirming a deletion opens a mail to support with the reason, and says what deletes the account', async () => {
  const { email } = await signInToShop()
  await renderScreen(<DeleteAccountScreen />)
  await press('Too expensive', 'radio')
  await press('Delete')
  await press('Cancel')
  expect(openURL).not.toHaveBeenCalled()

  expect((await confirmDeletion()).message).toMatch(/deleted on your request/)
  const mail = new URL(openURL.mock.calls[0][0])
  expect(mail.href).toMatch(/^mailto:help@example.com\?/)
  expect(mail.searchParams.get('body')).toContain(email)
  expect(mail.searchParams.get('body')).toContain('Reason: tooExpensive')
})

test('without a mail app or a support address no request is claimed', async () => {
  await signInToShop()
  await renderScreen(<DeleteAccountScreen />)
  openURL.mockRejectedValue(new Error('No activity found'))
  expect((await confirmDeletion()).message).toMatch(/Please write to help@example.com/)
  settings.supportEmail = ''
  expect((await confirmDeletion()).title).toBe('Support unavailable')
})

test('not even a manager gets to the deletion', async () => {
  await signInToShop()
  await workAs('manager')
  await renderScreen(<DeleteAccountScreen />)
  screen.getByText('Access Restricted')
  expect(screen.queryAllByText('Delete').length).toBe(0)
})

test('help opens its answers, and support only while the internet is known to be in reach', async () => {
  await renderScreen(<HelpScreen />)
  expect(screen.queryAllByText(/choose a new password/).length).toBe(0)
  await press('How do I reset my password?')
  screen.getByText(/choose a new password/)
  await press('Contact support')
  expect(openURL.mock.calls).toEqual([['mailto:help@example.com']])

  act(() => reportNetworkState({ isConnected: true, isInternetReachable: null }))
  await screen.findByText("You're offline. Online support actions are unavailable.")
  await press('Contact support')
  expect((await answerAlert()).title).toBe("You're offline")
  expect(openURL).toHaveBeenCalledTimes(1)
})
