import { act, renderHook, waitFor } from '@testing-library/react-native'
import type { ReactNode } from 'react'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { StartupTransitionContext, type StartupTransition } from '@/hooks/shell/useStartupTransition'
import { appEvents, deviceEvents } from '@/services/platform/events'
import { useTeamStore } from '@/store/useTeamStore'

import { aMember, theOwner } from '@test/team'

import { useTeamMemberCheck } from './useTeamMemberCheck'

const signedIn = { user: { id: 'owner' }, session: { access_token: 'token' } } as AuthContextValue

function renderCheck(startsCovered = false) {
  let loadingScreenActive = startsCovered
  const wrapper = ({ children }: { children: ReactNode }) => (
    <AuthContext value={signedIn}>
      <StartupTransitionContext value={{ loadingScreenActive } as StartupTransition}>
        {children}
      </StartupTransitionContext>
    </AuthContext>
  )
  const { result, rerender } = renderHook(useTeamMemberCheck, { wrapper })
  return {
    check: () => result.current,
    settled: () => waitFor(() => expect(result.current.isCheckingTeamMembers).toBe(false)),
    uncover() {
      loadingScreenActive = false
      rerender({})
    },
  }
}

const withdraw = (check: ReturnType<typeof renderCheck>['check']) =>
  act(() => check().setShouldShowClockModal(false))

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  useTeamStore.getState().setTeamMembers([theOwner(), aMember()])
})
afterEach(() => {
  jest.restoreAllMocks()
  useTeamStore.getState().clearTeamData()
})

test('the PIN pad is asked for once the cover has gone, and again after a member was edited', async () => {
  const { check, settled, uncover } = renderCheck(true)
  await settled()
  expect(check().shouldShowClockModal).toBe(false)

  uncover()
  await waitFor(() => expect(check()).toMatchObject({ shouldShowClockModal: true, hasTeamMembers: true }))
  await settled()
  withdraw(check)
  expect(check().shouldShowClockModal).toBe(false)
  act(() => appEvents.emit('TEAM_MEMBER_CHANGED'))
  await waitFor(() => expect(check().shouldShowClockModal).toBe(true))
})

test('a change of location asks anew, one that failed does not', async () => {
  const { check, settled } = renderCheck()
  await waitFor(() => expect(check().shouldShowClockModal).toBe(true))
  await settled()
  withdraw(check)
  act(() => deviceEvents.emit('location_switch_complete', { locationId: 'market', success: false }))
  await settled()
  expect(check().shouldShowClockModal).toBe(false)
  act(() => deviceEvents.emit('location_switch_complete', { locationId: 'market', success: true }))
  await waitFor(() => expect(check().shouldShowClockModal).toBe(true))
})

test.each([
  { why: 'there was staff before', wasGated: true },
  { why: 'nobody was', wasGated: false },
])('a check that fails asks for the PIN pad: $wasGated, $why', async ({ wasGated }) => {
  useTeamStore.getState().setTeamMembers([])
  useTeamStore.getState().setClockGateHasTeamMembers(wasGated)
  const { check, settled } = renderCheck()
  await settled()
  expect(check().shouldShowClockModal).toBe(wasGated)
})
