import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

export interface ScreenHeaderProps {
  title: string
  subtitle?: string
  /** Draws the arrow; `handleBack` leaves a route. */
  onBack?: () => unknown
  /** Draws a cross in its place. */
  onClose?: () => unknown
  /** At the right: compact buttons. */
  actions?: ReactNode
}

export function ScreenHeader({ title, subtitle, onBack, onClose, actions }: ScreenHeaderProps) {
  const { borderColor } = usePalette()
  return (
    <Row gap="sm" style={[styles.header, { borderColor }]}>
      {onBack && <IconButton bare icon="arrow-back" label="Go back" onPress={() => void onBack()} />}
      {onClose && <IconButton icon="close" label="Close" onPress={() => void onClose()} />}
      <Column fill gap={0} style={styles.titles}>
        <Label accessibilityRole="header" kind={onBack || onClose ? 'heading' : 'title'} numberOfLines={1}>
          {title}
        </Label>
        {subtitle ? (
          <Label kind="caption" tone="muted" numberOfLines={2}>
            {subtitle}
          </Label>
        ) : null}
      </Column>
      {actions}
    </Row>
  )
}

const styles = StyleSheet.create({
  header: { minHeight: 60, paddingHorizontal: SPACE.md, paddingVertical: SPACE.xs, borderBottomWidth: 1 },
  titles: { paddingLeft: SPACE.xs },
})
