import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Label, type Tone } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { handleBack } from '@/services/domain/app-functions'

interface SidePanelProps {
  unreadCount: number
  readCount: number
  /** At its foot. */
  children: ReactNode
}

export function SidePanel({ unreadCount, readCount, children }: SidePanelProps) {
  const { borderColor } = usePalette()
  return (
    <Column padding="lg" gap="lg" style={[styles.panel, { borderColor }]}>
      <Row>
        <Button compact variant="secondary" icon="arrow-back" label="Back" onPress={handleBack} />
      </Row>
      <Column gap="xs">
        <Label accessibilityRole="header" kind="title">
          Activity
        </Label>
        <Label tone="muted">System Logs & Notification Feeds</Label>
      </Column>
      <Column fill>
        <Figure name="Unread Logs" count={unreadCount} tone={unreadCount > 0 ? 'danger' : 'plain'} />
        <Figure name="Archived Logs" count={readCount} tone="plain" />
      </Column>
      {children}
    </Column>
  )
}

function Figure({ name, count, tone }: { name: string; count: number; tone: Tone }) {
  return (
    <Card accessible accessibilityLabel={`${name}: ${count}`}>
      <Row>
        <Label fill tone="muted">
          {name}
        </Label>
        <Label figure kind="title" tone={tone}>
          {count}
        </Label>
      </Row>
    </Card>
  )
}

const styles = StyleSheet.create({ panel: { width: 300, borderRightWidth: 1 } })
