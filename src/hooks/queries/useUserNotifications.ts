import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'

import {
  fetchUserNotifications,
  subscribeToUserNotifications,
} from '@/services/notifications/user-notification-service'
import { queryClient } from '@/services/platform/query-client'
import { useAuthStore } from '@/store/useAuthStore'

const keyOf = (userId: string | null) => ['user-notifications', userId] as const

export function useUserNotifications() {
  const userId = useAuthStore((state) => state.user?.id) ?? null
  useEffect(() => {
    if (!userId) return
    return subscribeToUserNotifications(
      userId,
      () => void queryClient.invalidateQueries({ queryKey: keyOf(userId) }),
    )
  }, [userId])
  return useQuery({
    queryKey: keyOf(userId),
    queryFn: () => fetchUserNotifications(userId!),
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
