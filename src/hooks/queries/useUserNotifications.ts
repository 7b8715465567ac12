import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'

import {
  applyFeedChange,
  fetchUserNotifications,
  markAllNotificationsRead,
  markNotificationRead,
  subscribeToUserNotifications,
} from '@/services/notifications/user-notification-service'
import type { Burst } from '@/services/platform/change-feed'
import { queryClient } from '@/services/platform/query-client'
import { useAuthStore } from '@/store/useAuthStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { UserNotification } from '@/types/notifications'

import { useWrite } from './useWrite'

const keyOf = (userId: string | null, locationId: string | null) =>
  ['user-notifications', userId, locationId] as const

/** A register shows what was told at its location. */
const useScope = () => ({
  userId: useAuthStore((state) => state.user?.id) ?? null,
  locationId: useCurrentLocation()?.id ?? null,
})

function applyBurst(userId: string, locationId: string | null, { changes, mayHaveMissed }: Burst) {
  const queryKey = keyOf(userId, locationId)
  const before = queryClient.getQueryState(queryKey)
  const own = changes.filter(
    ({ eventType, new: row }) => eventType === 'DELETE' || !row.location_id || row.location_id === locationId,
  )
  if (own.length > 0) {
    queryClient.setQueryData<UserNotification[]>(queryKey, (list = []) => own.reduce(applyFeedChange, list))
  }
  // A read that failed left the list incomplete, and one under way may answer with what was before the changes.
  const isWhole = before?.status === 'success' && before.fetchStatus === 'idle' && !mayHaveMissed
  if (!isWhole) void queryClient.invalidateQueries({ queryKey })
}

export function useUserNotifications() {
  const { userId, locationId } = useScope()
  useEffect(() => {
    if (userId) return subscribeToUserNotifications(userId, (burst) => applyBurst(userId, locationId, burst))
  }, [userId, locationId])
  return useQuery({
    queryKey: keyOf(userId, locationId),
    queryFn: () => fetchUserNotifications(undefined, locationId),
    enabled: userId !== null,
    staleTime: 10_000,
  })
}

export function useUserNotificationCounts() {
  const query = useUserNotifications()
  const totalCount = query.data?.length ?? 0
  const readCount = query.data?.filter(({ read_at }) => read_at).length ?? 0
  return { ...query, totalCount, readCount, unreadCount: totalCount - readCount }
}

function useMark<Input>(write: (input: Input) => Promise<void>) {
  const { userId, locationId } = useScope()
  return useWrite({ write, isRepeatable: true, refresh: [keyOf(userId, locationId)] })
}

export const useMarkNotificationRead = () => useMark(markNotificationRead)
export const useMarkAllNotificationsRead = () => useMark(markAllNotificationsRead)
