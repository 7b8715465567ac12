import { useFocusEffect } from 'expo-router'
import { useCallback } from 'react'
import { StyleSheet } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Column, Row } from '@/components/ui/layout'
import { Screen } from '@/components/ui/screen/Screen'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useMarkAllNotificationsRead, useUserNotificationCounts } from '@/hooks/queries/useUserNotifications'
import { handleBack } from '@/services/domain/app-functions'

import { Feed } from './activity/Feed'
import { SidePanel } from './activity/SidePanel'

/** What the account was told in the last day. */
export function NotificationsScreen() {
  const isTablet = useIsTablet()
  const feed = useUserNotificationCounts()
  const markAll = useMarkAllNotificationsRead()

  // A tab stays mounted when it is left, and entries expire meanwhile.
  const { refetch } = feed
  useFocusEffect(useCallback(() => void refetch({ cancelRefetch: false }), [refetch]))

  const markAllButton = {
    onPress: () => markAll.mutate(),
    loading: markAll.isPending,
    disabled: feed.unreadCount === 0 && 'Nothing is unread',
  }

  if (!isTablet) {
    const action = <Button compact variant="text" label="Mark Read" {...markAllButton} />
    return (
      <Screen title="Activity" onBack={handleBack} actions={action}>
        <Feed query={feed} />
      </Screen>
    )
  }
  return (
    <Screen>
      <Row fill gap={0} style={styles.panels}>
        <SidePanel unreadCount={feed.unreadCount} readCount={feed.readCount}>
          <Button label="Mark all as read" icon="checkmark-done" {...markAllButton} />
        </SidePanel>
        <Column fill>
          <Feed query={feed} />
        </Column>
      </Row>
    </Screen>
  )
}

const styles = StyleSheet.create({ panels: { alignItems: 'stretch' } })
