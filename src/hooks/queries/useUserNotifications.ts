/*
 * Keeps a user's notifications for the current location in the query cache, counts them and marks
 * them as read. Two paths fill the same entry: `readNotifications` fetches the list, and
 * `applyBurst` works the feed's changes into it. They share `heard`, from which a read adds what
 * came in while it was under way. Marking goes through `useWrite`, which then has the list read
 * again.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'

import {
  applyFeedChange,
  fetchUserNotifications,
  markAllNotificationsRead,
  markNotificationRead,
  subscribeToUserNotifications,
} from '@/services/notifications/user-notification-service'
import type { Burst, RowChange } from '@/services/platform/change-feed'
import { queryClient } from '@/services/platform/query-client'
import { useAuthStore } from '@/store/useAuthStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { UserNotification } from '@/types/notifications'

import { useWrite } from './useWrite'

/**
 * Reading, the feed and marking must all build the key here, or they would touch different
 * entries.
 */
const keyOf = (userId: string | null, locationId: string | null) =>
  ['user-notifications', userId, locationId] as const

/** A register shows the notifications of its location. */
const useScope = () => ({
  userId: useAuthStore((state) => state.user?.id) ?? null,
  locationId: useCurrentLocation()?.id ?? null,
})

/**
 * A deletion passes without a look at its location, since its `new` row is empty. A notice without
 * a location belongs to every register.
 */
const isAt = (locationId: string | null) => (change: RowChange) =>
  change.eventType === 'DELETE' || !change.new.location_id || change.new.location_id === locationId

/** The changes since the last read began: its answer may lack them. */
let heard: RowChange[] = []

async function readNotifications(locationId: string | null): Promise<UserNotification[]> {
  // Emptied before the request leaves: doing it after the answer would lose the changes that came
  // in between.
  heard = []
  const list = await fetchUserNotifications(undefined, locationId)
  // The answer may already contain some of these, so `applyFeedChange` has to bear getting a
  // change twice.
  return heard.filter(isAt(locationId)).reduce(applyFeedChange, list)
}

function applyBurst(userId: string, locationId: string | null, { changes, mayHaveMissed }: Burst) {
  const queryKey = keyOf(userId, locationId)
  // Must be read before `setQueryData`, which sets the status to success and would hide the
  // failure.
  const hasFailed = queryClient.getQueryState(queryKey)?.status === 'error'
  // Kept for all locations; the read picks out its own.
  heard.push(...changes)
  queryClient.setQueryData<UserNotification[]>(
    queryKey,
    (list) => list && changes.filter(isAt(locationId)).reduce(applyFeedChange, list),
  )
  // Patching cannot fill a gap in the feed or replace a failed read, so the list is fetched again.
  if (mayHaveMissed || hasFailed) void queryClient.invalidateQueries({ queryKey })
}

export function useUserNotifications() {
  const { userId, locationId } = useScope()
  useEffect(() => {
    // Returns the function that ends the subscription, so a change of user or location replaces
    // the old one.
    if (userId) return subscribeToUserNotifications(userId, (burst) => applyBurst(userId, locationId, burst))
  }, [userId, locationId])
  return useQuery({
    queryKey: keyOf(userId, locationId),
    queryFn: () => readNotifications(locationId),
    enabled: userId !== null,
    staleTime: 10_000,
  })
}

export function useUserNotificationCounts() {
  const query = useUserNotifications()
  const totalCount = query.data?.length ?? 0
  // `read_at` is null until a notice is read, so any date in it counts.
  const readCount = query.data?.filter(({ read_at }) => read_at).length ?? 0
  return { ...query, totalCount, readCount, unreadCount: totalCount - readCount }
}

/**
 * Marking a notice twice leaves it as marked as once, hence repeatable.
 */
function useMark<Input>(write: (input: Input) => Promise<void>) {
  const { userId, locationId } = useScope()
  return useWrite({ write, isRepeatable: true, refresh: [keyOf(userId, locationId)] })
}

export const useMarkNotificationRead = () => useMark(markNotificationRead)
export const useMarkAllNotificationsRead = () => useMark(markAllNotificationsRead)
