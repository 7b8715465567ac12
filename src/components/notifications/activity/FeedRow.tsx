import { StyleSheet, View } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { RADIUS } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import type { UserNotification } from '@/types/notifications'

const timeOfDay = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' })

export function FeedRow({ entry, onPress }: { entry: UserNotification; onPress: () => void }) {
  const { primary } = usePalette()
  const { title, message, category, source_app, created_at, read_at } = entry
  const isUnread = !read_at
  const time = timeOfDay.format(new Date(created_at))
  return (
    <PressableOpacity
      accessibilityLabel={[isUnread && 'Unread', title, message, time].filter(Boolean).join(', ')}
      onPress={onPress}
    >
      <Row padding="lg">
        <View style={[styles.bar, isUnread && { backgroundColor: primary }]} />
        <Column fill gap="xs">
          <Row>
            <Label
              fill
              numberOfLines={1}
              kind={isUnread ? 'strong' : 'body'}
              tone={isUnread ? 'plain' : 'muted'}
            >
              {title}
            </Label>
            <Label figure kind="caption" tone="muted">
              {time}
            </Label>
          </Row>
          <Label tone={isUnread ? 'plain' : 'muted'}>{message}</Label>
          <Row wrap gap="xs">
            <Label kind="overline" tone="primary">
              {category?.toUpperCase()}
            </Label>
            <Label kind="caption" tone="muted">
              {source_app && `• ${source_app}`}
            </Label>
          </Row>
        </Column>
      </Row>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({ bar: { width: 4, height: 32, borderRadius: RADIUS.round } })
