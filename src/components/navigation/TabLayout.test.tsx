import { QueryClientProvider } from '@tanstack/react-query'
import { act, fireEvent, renderHook, screen, waitFor, within } from '@testing-library/react-native'
import { router, Stack, type Href } from 'expo-router'
import { renderRouter } from 'expo-router/testing-library'
import type { ReactNode } from 'react'
import { Dimensions, StyleSheet, Text } from 'react-native'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { StartupTransitionContext, type StartupTransition } from '@/hooks/shell/useStartupTransition'
import { teamService } from '@/services/domain/team-service'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { notifyPosActivity } from '@/services/platform/pos-activity'
import { queryClient } from '@/services/platform/query-client'
import { useAppStore } from '@/store/useAppStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { Location } from '@/types/location'
import type { BusinessProfile } from '@/types/profile'

import { aMember, aRole } from '@test/team'

import { TabLayout } from './TabLayout'
import { useIdleLock } from './useClock'

const transition = { loadingScreenActive: false, clockModalPending: false } as StartupTransition

function openRegister({ url = '/', cover = false, bottom = 0 } = {}) {
  const Around = ({ children }: { children: ReactNode }) => (
    <AuthContext value={{ user: null, session: null } as AuthContextValue}>
      <StartupTransitionContext value={{ ...transition, loadingScreenActive: cover }}>
        <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
      </StartupTransitionContext>
    </AuthContext>
  )
  const names = [
    'index',
    'transactions',
    'items',
    'menu',
    'tickets',
    'reports',
    'customers',
    'settings/index',
  ]
  const screens = Object.fromEntries(
    names.map((name) => [`(auth)/(tabs)/${name}`, () => <Text>{`Screen ${name}`}</Text>]),
  )
  return renderRouter(
    {
      ...screens,
      '(auth)/(tabs)/_layout': () => (
        <SafeAreaInsetsContext value={{ top: 0, left: 0, right: 0, bottom }}>
          <TabLayout />
        </SafeAreaInsetsContext>
      ),
      '(auth)/_layout': () => <Stack />,
      '(auth)/invoice': () => <Text>Screen over the tabs</Text>,
    },
    { initialUrl: url, wrapper: Around },
  )
}

const setWidth = (width: number) =>
  act(() => Dimensions.set({ window: { width, height: 800, scale: 1, fontScale: 1 } }))

const cashier = aRole({ permissions: { pos: { read: true }, inventory: { read: false } } })
const ada = aMember({ job_role_id: cashier.id, location_id: 'market' })

/** Ada is clocked in where she works with others. */
async function clockIn() {
  const session = await teamService.clockIn(ada.id)
  useTeamStore.setState({
    sessionReadiness: 'ready',
    clockGateHasTeamMembers: true,
    teamPinValidated: true,
    currentTeamMember: ada,
    currentSession: session,
    jobRoles: [cashier],
  })
  return session
}

beforeAll(() => {
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  updateCurrentUserId(ada.business_owner_id)
  return teamSyncService.cacheTeamMembers([ada])
})
afterAll(() => queryClient.clear())
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  useTeamStore.setState({ ...useTeamStore.getInitialState(), sessionReadiness: 'ready' })
  usePosRuntimePolicyStore.setState(usePosRuntimePolicyStore.getInitialState())
  setWidth(390)
})

test.each([
  { why: 'beside a rail', width: 1180, room: 48 },
  { why: 'above a bar, which does so itself', width: 390, room: 0 },
])("a tab keeps clear of the system's buttons: $why", ({ width, room }) => {
  setWidth(width)
  openRegister({ bottom: 48 })
  let below = 0
  for (let view = screen.getByText('Screen index').parent; view; view = view.parent) {
    if (typeof view.type === 'string') below += StyleSheet.flatten(view.props.style)?.paddingBottom ?? 0
  }
  expect(below).toBe(room)
})

const PHONE = ['Checkout', 'Trans.', 'Items', 'More']
const ALL = ['Checkout', 'Transactions', 'Items', 'More', 'Tickets', 'Reports', 'Customers', 'Settings']

test.each([
  { who: 'the owner of a restaurant', width: 390, type: 'Restaurant', isCashier: false, tabs: PHONE },
  { who: 'the owner of a restaurant', width: 1180, type: 'Restaurant', isCashier: false, tabs: ALL },
  {
    who: 'the owner of a shop',
    width: 1180,
    type: 'Retail',
    isCashier: false,
    tabs: ALL.filter((tab) => tab !== 'Tickets'),
  },
  {
    who: 'a cashier',
    width: 1180,
    type: 'Restaurant',
    isCashier: true,
    tabs: ['Checkout', 'Transactions', 'More', 'Tickets'],
  },
])('the tabs of $who at a width of $width', async ({ width, type, isCashier, tabs }) => {
  setWidth(width)
  useAppStore.setState({ userProfile: { business_type: type } as BusinessProfile })
  if (isCashier) await clockIn()
  openRegister()
  const shown = screen.getAllByRole('tab').map((tab) => tab.props.accessibilityLabel)
  expect(shown).toEqual(tabs)
  fireEvent.press(screen.getByRole('tab', { name: 'More' }))
  expect(screen.getByText('Screen menu')).toBeVisible()
  expect(screen.getByRole('tab', { name: 'More' })).toBeSelected()
})

test.each([
  { left: ['/customers'], next: '/' },
  { left: ['/customers', '/invoice'], next: '/' },
  { left: ['/reports'], next: '/reports' },
  { left: ['/invoice'], next: '/invoice' },
])('a cashier who finds $left open signs in to $next', async ({ left, next }) => {
  setWidth(1180)
  const { getPathname } = openRegister()
  for (const path of left) act(() => router.push(path as Href))
  act(() => void useTeamStore.setState({ clockGateHasTeamMembers: true }))
  expect(getPathname()).toBe(left.at(-1))
  await act(clockIn)
  await waitFor(() => expect(getPathname()).toBe(next))
})

test('Back from a tab that the menu opened leads to the menu, then to the sale screen', () => {
  const { getPathname } = openRegister()
  for (const path of ['/menu', '/tickets'] as const) act(() => router.navigate(path))
  act(() => router.back())
  expect(getPathname()).toBe('/menu')
  act(() => router.back())
  expect(getPathname()).toBe('/')
})

describe('the PIN pad', () => {
  const pad = () => screen.queryByText('Enter passcode')

  test('opens for the owner who works alone, and closes', async () => {
    useLocationStore.setState({ currentLocation: { id: 'kiosk' } as Location })
    openRegister()
    expect(pad()).toBeNull()
    fireEvent.press(screen.getByRole('button', { name: 'Clock In' }))
    fireEvent.press(screen.getByRole('button', { name: 'Close' }))
    expect(pad()).toBeNull()
  })

  test.each([
    { why: 'somebody must clock in', team: { clockGateHasTeamMembers: true }, isLocked: false },
    { why: 'the terminal is locked', team: {}, isLocked: true },
  ])('stands in front of the register when $why, but never over the cover', ({ team, isLocked }) => {
    useTeamStore.setState(team)
    usePosRuntimePolicyStore.setState({ terminalLocked: isLocked })
    openRegister({ cover: true })
    expect(pad()).toBeNull()
    screen.unmount()
    openRegister()
    expect(pad()).toBeVisible()
    expect(screen.queryByRole('button', { name: 'Close' })).toBeNull()
  })

  test('follows a clock-out', async () => {
    await clockIn()
    openRegister()
    fireEvent.press(screen.getByRole('button', { name: 'Clock Out' }))
    expect(screen.getByRole('button', { name: 'Clock Out' })).toBeBusy()
    await screen.findByText('Enter passcode')
    expect(useTeamStore.getState()).toMatchObject({ currentTeamMember: null, currentSession: null })
    expect(await teamSyncService.getActiveOfflineClockSession(ada.id)).toBeNull()
  })

  test('follows a clock-out that failed; the operator stays', async () => {
    useTeamStore.setState({ currentSession: { ...(await clockIn()), id: 'unknown' } })
    openRegister()
    fireEvent.press(screen.getByRole('button', { name: 'Clock Out' }))
    await screen.findByText('Enter passcode')
    expect(useTeamStore.getState().currentTeamMember).toBe(ada)
  })
})

test('the clock button counts the records that wait to be sent', async () => {
  await clockIn()
  const count = await teamService.getPendingClockSyncCount()
  expect(count).toBeGreaterThan(0)
  openRegister()
  await waitFor(() =>
    expect(within(screen.getByRole('button', { name: 'Clock Out' })).getByText(String(count))).toBeVisible(),
  )
})

test.each([
  { mode: 'offline-restricted', url: '/settings', isClosed: true },
  { mode: 'offline-full', url: '/settings', isClosed: false },
  { mode: 'offline-restricted', url: '/reports', isClosed: false },
] as const)('$url in mode $mode is closed: $isClosed', ({ mode, url, isClosed }) => {
  const { decision } = usePosRuntimePolicyStore.getState()
  usePosRuntimePolicyStore.setState({ decision: { ...decision, mode } })
  openRegister({ url })
  expect(screen.queryByText('This action requires server verification') !== null).toBe(isClosed)
  if (isClosed) {
    fireEvent.press(screen.getByRole('button', { name: 'Return to POS' }))
    expect(screen.getByText('Screen index')).toBeVisible()
  }
})

test.each([
  { why: 'the policy is off', enabled: false, hasOperator: true, isLocked: false },
  { why: 'nobody is clocked in', enabled: true, hasOperator: false, isLocked: false },
  { why: 'the operator has left', enabled: true, hasOperator: true, isLocked: true },
])('after 40 idle seconds the terminal is locked: $isLocked ($why)', ({ enabled, hasOperator, isLocked }) => {
  jest.useFakeTimers()
  const { policy } = usePosRuntimePolicyStore.getState()
  usePosRuntimePolicyStore.setState({ policy: { ...policy, enabled, idleLockSeconds: 40 } })
  useTeamStore.setState({ currentTeamMember: hasOperator ? ada : null, teamPinValidated: true })
  notifyPosActivity()
  renderHook(useIdleLock)
  act(() => void jest.advanceTimersByTime(39_999))
  expect(usePosRuntimePolicyStore.getState().terminalLocked).toBe(false)
  act(() => void jest.advanceTimersByTime(1))
  expect(usePosRuntimePolicyStore.getState().terminalLocked).toBe(isLocked)
  expect(useTeamStore.getState().teamPinValidated).toBe(!isLocked)
  jest.useRealTimers()
})
