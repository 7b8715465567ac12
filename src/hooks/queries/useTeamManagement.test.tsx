import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import type { ReactNode } from 'react'

import { signInToShop } from '@test/shop'

import { invalidateLocationScopedCaches } from '@/services/app/cache-recovery'
import { queryClient } from '@/services/platform/query-client'
import { teamQueryKeys } from '@/services/platform/query-keys'
import { useTeamStore } from '@/store/useTeamStore'

import { useTeamManagement } from './useTeamManagement'

const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
)
const settled = () => waitFor(() => expect(queryClient.isFetching()).toBe(0))

afterEach(() => queryClient.clear())

async function openWithAda() {
  await signInToShop()
  const { result, unmount } = renderHook(useTeamManagement, { wrapper })
  await settled()
  const ada = await act(() => result.current.createTeamMember({ preferred_name: 'Ada', pin_code: '4821' }))
  await settled()
  return { team: result, ada, unmount }
}

test('the list and the store follow a member from hiring to deletion', async () => {
  const { team, ada } = await openWithAda()
  const listed = () => team.current.teamMembers.find(({ id }) => id === ada.id)
  await act(() => team.current.toggleTeamMemberStatus({ id: ada.id, isActive: false }))
  await settled()
  await waitFor(() => expect(listed()?.is_active).toBe(false))

  await act(() => team.current.deleteTeamMember(ada.id))
  expect(useTeamStore.getState().getTeamMemberById(ada.id)).toBeNull()
  await settled()
  await waitFor(() => expect(listed()).toBeUndefined())
})

test("clocking in and out changes the operator and removes the last one's data", async () => {
  const { team, ada } = await openWithAda()
  queryClient.setQueryData(['tickets', 'list'], [])
  const session = await act(() => team.current.clockIn({ teamMemberId: ada.id }))
  expect(queryClient.getQueryData(['tickets', 'list'])).toBeUndefined()
  await settled()
  expect(await act(() => team.current.authenticateWithPin({ pinCode: '9990' }))).toBeNull()
  expect(team.current).toMatchObject({
    currentTeamMember: { id: ada.id },
    currentSession: { id: session.id },
  })

  queryClient.setQueryData(['reports'], [])
  await act(() => team.current.clockOut({ sessionId: session.id }))
  await settled()
  expect(queryClient.getQueryData(['reports'])).toBeUndefined()
  expect(team.current).toMatchObject({ currentTeamMember: null, currentSession: null })
})

test("a location's members are not shown at the next", async () => {
  const { unmount } = await openWithAda()
  unmount()
  expect(queryClient.getQueryData(teamQueryKeys.members())).toHaveLength(2)
  await invalidateLocationScopedCaches({ queryClient })
  expect(queryClient.getQueryData(teamQueryKeys.members())).toBeUndefined()
})
