import { act, fireEvent, screen } from '@testing-library/react-native'
import { router, type Href } from 'expo-router'
import { renderRouter } from 'expo-router/testing-library'
import type { ReactNode } from 'react'
import { Text } from 'react-native'
import { Provider } from 'react-redux'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { store } from '@/store/app-state'
import { useAppStore } from '@/store/useAppStore'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { Location } from '@/types/location'
import type { BusinessProfile } from '@/types/profile'
import type { PermissionResource } from '@/types/team'

import { aMember, aRole, aSession } from '../../../test/team'

import { MENU_TILES } from './menu-tiles'
import { MenuScreen } from './MenuScreen'
import { isOffered } from './offer'
import { SCREENS } from '@/constants/screens'

const signOut = jest.fn<Promise<boolean>, []>()

function openMenu(profile: Partial<BusinessProfile> = {}) {
  useAppStore.setState({ userProfile: profile as BusinessProfile })
  const Around = ({ children }: { children: ReactNode }) => (
    <Provider store={store}>
      <AuthContext value={{ user: null, signOut } as unknown as AuthContextValue}>{children}</AuthContext>
    </Provider>
  )
  const routes = {
    '(auth)/(tabs)/menu': MenuScreen,
    '(auth)/(tabs)/reports': () => <Text>Reports screen</Text>,
    '(no-auth)/sign-in': () => <Text>Sign-in form</Text>,
  }
  renderRouter(routes, { initialUrl: '/menu', wrapper: Around })
}

const locked = ['Tickets', 'Reports', 'Notifications']

test.each<{ who: string; isRestaurant: boolean; readable: PermissionResource[]; tiles: string[] }>([
  { who: 'nobody, while the register is locked', isRestaurant: true, readable: [], tiles: locked },
  {
    who: 'a cashier of a restaurant',
    isRestaurant: true,
    readable: ['pos', 'customers'],
    tiles: ['Tickets', 'Reports', 'Tables', 'Customers', 'Expense', 'Notifications'],
  },
  {
    who: 'the owner of a shop',
    isRestaurant: false,
    readable: ['pos', 'team', 'reports', 'inventory', 'customers', 'settings'],
    tiles: MENU_TILES.map(({ title }) => title).filter(
      (title) => !['Tickets', 'Tables', 'Modifiers'].includes(title),
    ),
  },
])('the tiles for $who', ({ tiles, ...operator }) => {
  expect(MENU_TILES.filter((tile) => isOffered(tile, operator)).map(({ title }) => title)).toEqual(tiles)
})

test('a tile whose screen does not exist is left out, and two taps open one screen', () => {
  SCREENS.push('/(auth)/(tabs)/reports')
  openMenu()
  expect(screen.queryByText('Notifications')).toBeNull()
  const tile = screen.getByRole('button', { name: 'Reports' })
  fireEvent.press(tile)
  fireEvent.press(tile)
  expect(screen.getByText('Reports screen')).toBeVisible()
  act(() => router.back())
  expect(screen.queryByText('Reports screen')).toBeNull()
})

test.each([
  { why: 'the first name of the profile', profile: { username: 'Olive Okoro' }, name: 'Olive' },
  { why: 'a word for anybody', profile: { username: '' }, name: 'User' },
])('greets with $why', ({ profile, name }) => {
  openMenu(profile)
  expect(screen.getByRole('header', { name })).toBeVisible()
  expect(screen.getByText('My Business')).toBeVisible()
})

describe('signing out', () => {
  const location = { id: 'shop', name: 'Market Street' } as Location
  const operator = { currentTeamMember: aMember(), currentSession: aSession(), teamPinValidated: true }
  const loaders = () => screen.queryAllByLabelText('Loading')
  const leave = () => fireEvent.press(screen.getByRole('button', { name: 'Sign out User' }))

  beforeEach(() => useLocationStore.setState({ currentLocation: location }))

  test('does not call back whoever signs in next, when it ends late', async () => {
    let end = (_hasLeft: boolean) => {}
    signOut.mockReturnValue(new Promise((resolve) => (end = resolve)))
    openMenu()
    leave()
    act(() => router.replace('/sign-in' as Href))
    await act(async () => end(true))
    expect(screen.getByText('Sign-in form')).toBeVisible()
  })

  test('changes nothing when it fails', async () => {
    let refuse = (_hasLeft: boolean) => {}
    signOut.mockReturnValue(new Promise((resolve) => (refuse = resolve)))
    const role = aRole({ name: 'Manager' })
    useTeamStore.setState({ ...operator, jobRoles: [role] })
    useTeamStore.setState({ currentTeamMember: aMember({ job_role_id: role.id }) })
    const before = useTeamStore.getState()
    openMenu()
    leave()
    expect(loaders()).not.toHaveLength(0)
    await act(async () => refuse(false))
    expect(loaders()).toHaveLength(0)
    expect(useTeamStore.getState()).toEqual(before)
    expect(screen.getByText('Market Street')).toBeVisible()
  })

  test('is for those who run the business', () => {
    const role = aRole({ name: 'Cashier' })
    useTeamStore.setState({ currentTeamMember: aMember({ job_role_id: role.id }), jobRoles: [role] })
    openMenu()
    expect(screen.queryByRole('button', { name: 'Sign out User' })).toBeNull()
  })
})
