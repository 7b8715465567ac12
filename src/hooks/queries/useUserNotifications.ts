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
import type { UserNotification } from '@/types/notifications'

import { useWrite } from './useWrite'

const keyOf = (userId: string | null) => ['user-notifications', userId] as const

const useUserId = () => useAuthStore((state) => state.user?.id) ?? null

function applyBurst(userId: string, { changes, mayHaveMissed }: Burst) {
  const queryKey = keyOf(userId)
  const before = queryClient.getQueryState(queryKey)
  if (changes.length > 0) {
    queryClient.setQueryData<UserNotification[]>(queryKey, (list = []) =>
      changes.reduce(applyFeedChange, list),
    )
  }
  // A read that failed left the list incomplete, and one under way may answer with what was before the changes.
  const isWhole = before?.status === 'success' && before.fetchStatus === 'idle' && !mayHaveMissed
  if (!isWhole) void queryClient.invalidateQueries({ queryKey })
}

export function useUserNotifications() {
  const userId = useUserId()
  useEffect(() => {
    if (userId) return subscribeToUserNotifications(userId, (burst) => applyBurst(userId, burst))
  }, [userId])
  return useQuery({
    queryKey: keyOf(userId),
    queryFn: () => fetchUserNotifications(),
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

export function useMarkNotificationRead() {
  return useWrite({ write: markNotificationRead, isRepeatable: true, refresh: [keyOf(useUserId())] })
}

export function useMarkAllNotificationsRead() {
  return useWrite({ write: markAllNotificationsRead, isRepeatable: true, refresh: [keyOf(useUserId())] })
}
