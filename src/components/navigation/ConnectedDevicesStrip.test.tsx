/*
 * Checks what the devices strip shows: the connected printers, who is clocked in since when, and
 * why there is no connection. One test leaves the strip aside and checks that the background
 * duties start and stop the printers' reconnecting. State is set through the real printer service,
 * team store and network reports, and time is moved by fake timers.
 */
import { act, fireEvent, renderHook, screen, waitFor } from '@testing-library/react-native'
import { renderRouter } from 'expo-router/testing-library'
import { Alert, Text } from 'react-native'

import { useBackgroundDuties } from '@/hooks/shell/useBackgroundDuties'
import type { PosPolicyScene } from '@/services/app/pos-policy-service/checks'
import { ThermalPrinterService as printers } from '@/services/domain/printing'
import { AutoReconnectService } from '@/services/domain/printing/auto-reconnect'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { permissionState } from '@/services/platform/device/permissions.node'
import { NetworkProvider } from '@/services/platform/network-handler'
import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession, TeamMember } from '@/types/team'

import { ConnectedDevicesStrip } from './ConnectedDevicesStrip'

test('lists the connected printers, follows them by polling, and never raises an alert', async () => {
  const alert = jest.spyOn(Alert, 'alert')
  const onDevicePress = jest.fn()
  // Refused before the strip is rendered, so the Bluetooth printer saved below has to stay out of
  // the list without an alert about it.
  permissionState.refused = ['android.permission.BLUETOOTH_CONNECT']
  await printers.savePrinterConnection({ name: 'Counter', ipAddress: '10.0.0.5', isConnected: true })
  await printers.savePrinterConnection({
    name: 'Belt',
    connectionType: 'Bluetooth',
    bluetoothAddress: 'AA:BB:CC:DD:EE:01',
    isConnected: true,
  })
  renderRouter({
    index: () => <ConnectedDevicesStrip onDevicePress={onDevicePress} />,
    '(auth)/hardware': () => <Text>Hardware screen</Text>,
  })

  fireEvent.press(await screen.findByRole('button', { name: 'Counter' }))
  expect(onDevicePress).toHaveBeenCalledWith(expect.objectContaining({ id: 'net:10.0.0.5:9100' }))
  // Means something only after Counter has been found: before that the list might simply not have
  // loaded.
  expect(screen.queryByText('Belt')).toBeNull()

  // The rename goes straight to the service and not through the strip, so the new name can only
  // show once the strip has polled again, within the 16 seconds that follow.
  await printers.renamePrinter('net:10.0.0.5:9100', 'Bar')
  await act(() => jest.advanceTimersByTimeAsync(16_000))
  expect(screen.getByText('Bar')).toBeTruthy()
  expect(alert).not.toHaveBeenCalled()

  fireEvent.press(screen.getByRole('button', { name: 'My devices' }))
  expect(await screen.findByText('Hardware screen')).toBeTruthy()
})

// Months count from 0, so 2 is March. The three cases cover the three forms of the text: the time
// alone for today, the weekday before it for yesterday, and month and day for a week ago.
test.each([
  { why: 'today', clockedIn: new Date(2026, 2, 6, 8, 5), shown: 'Ada • 08:05 AM' },
  { why: 'yesterday, and never out', clockedIn: new Date(2026, 2, 5, 8, 5), shown: 'Ada • Thu 08:05 AM' },
  {
    why: 'a week ago, and never out',
    clockedIn: new Date(2026, 1, 27, 8, 5),
    shown: 'Ada • Feb 27 08:05 AM',
  },
])('who clocked in $why: $shown', async ({ clockedIn, shown }) => {
  // The clock is fixed before the strip renders, since the text depends on what counts as today.
  jest.useFakeTimers({ now: new Date(2026, 2, 6, 9) })
  useTeamStore.setState({
    currentTeamMember: { id: 'ada', preferred_name: 'Ada' } as TeamMember,
    currentSession: { id: 'shift', clock_in_time: clockedIn.toISOString() } as ClockSession,
  })
  renderRouter({ index: () => <ConnectedDevicesStrip /> })
  expect(await screen.findByText(shown)).toBeTruthy()
  // A register stands open over midnight.
  jest.setSystemTime(new Date(2026, 2, 7))
  // Setting the system time runs no timer, so 31 seconds are let pass for the strip to refresh
  // itself. The shift that began today must now carry its weekday, Fri.
  await act(() => jest.advanceTimersByTimeAsync(31_000))
  // The query throws if nothing matches, which makes it the assertion.
  screen.getByText(/(Thu|Fri|Feb 27) 08:05 AM$/)
})

test('printers reconnect by themselves, offline too, for as long as somebody is signed in', async () => {
  // Offline throughout, so the reconnecting cannot depend on a network; only the user changes in
  // the second render.
  const scene: PosPolicyScene = { userId: 'owner', isOnline: false, initState: 'ready' }
  const { rerender } = renderHook(useBackgroundDuties, { initialProps: scene })
  await waitFor(() => expect(AutoReconnectService.getStatus().isRunning).toBe(true))
  rerender({ ...scene, userId: null })
  // The start is waited for, but the stop is expected right after the render without a user.
  expect(AutoReconnectService.getStatus().isRunning).toBe(false)
})

test('a register whose server is closed reads why', async () => {
  renderRouter({
    index: () => (
      <NetworkProvider>
        <ConnectedDevicesStrip />
      </NetworkProvider>
    ),
  })
  const refusal = 'The server is closed: its bill is overdue.'
  act(() => reportNetworkState({ isConnected: true, isInternetReachable: false, refusal }))
  screen.getByText(refusal)
  // This report carries no refusal, so the earlier reason has to give way to the general text.
  act(() => reportNetworkState({ isConnected: false, isInternetReachable: false }))
  screen.getByText('No internet connection')
})
