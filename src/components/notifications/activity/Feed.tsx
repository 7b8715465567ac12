import { QueryList } from '@/components/ui/list/QueryList'
import { type QueryState, Waiting } from '@/components/ui/list/QueryView'
import { OfflineIndicator } from '@/components/ui/OfflineIndicator'
import { useMarkNotificationRead } from '@/hooks/queries/useUserNotifications'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import type { UserNotification } from '@/types/notifications'

import { FeedRow } from './FeedRow'

export function Feed({ query }: { query: QueryState<UserNotification[]> }) {
  const isOnline = isReachableState(useNetwork())
  const mark = useMarkNotificationRead()

  function markRead({ id, read_at }: UserNotification) {
    if (!read_at && !mark.isPending) mark.mutate(id)
  }

  if (!isOnline) return <OfflineIndicator customMessage="Connect to the internet to load notifications." />
  if (query.isPending) return <Waiting text="Syncing logs..." />
  return (
    <QueryList
      query={query}
      keyOf={({ id }) => id}
      renderRow={(entry) => <FeedRow entry={entry} onPress={() => markRead(entry)} />}
      empty={{
        iconName: 'notifications-outline',
        title: 'Feed Clear',
        subtitle: 'New tickets, online orders, and transactional updates will map to this panel.',
      }}
    />
  )
}
