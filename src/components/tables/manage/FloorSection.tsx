import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { SPACE, TOUCH_SIZE } from '@/constants/layout'
import { counted } from '@/utils/counted'

import type { FloorWithTables } from './useFloorSections'

interface FloorSectionProps {
  section: FloorWithTables
  isExpanded: boolean
  onToggle: () => void
  actions?: ReactNode
  children: ReactNode
}

export function FloorSection({ section, isExpanded, onToggle, actions, children }: FloorSectionProps) {
  const { floor, tables } = section
  const name = floor?.name ?? 'Unassigned'
  const description = floor ? floor.description : 'Tables not assigned to any floor'
  const count = counted(tables.length, 'table')
  const seats = tables.reduce((sum, table) => sum + table.seats, 0)

  return (
    <Column gap="sm" style={styles.section}>
      <Row gap={0}>
        <PressableOpacity
          accessibilityLabel={`${name}, ${count}`}
          aria-expanded={isExpanded}
          onPress={onToggle}
          style={styles.toggle}
        >
          <Icon name={isExpanded ? 'chevron-down' : 'chevron-forward'} tone="muted" />
          <Column fill gap="xs">
            <Row wrap gap="sm">
              <Label kind="heading" numberOfLines={2} style={styles.name}>
                {name}
              </Label>
              <Row wrap gap="xs" style={styles.name}>
                <StatusBadge label={count} tone="primary" />
                {floor && seats > 0 && <StatusBadge label={`${seats} seats`} />}
              </Row>
            </Row>
            {description ? (
              <Label kind="caption" tone="muted" numberOfLines={1}>
                {description}
              </Label>
            ) : null}
          </Column>
        </PressableOpacity>
        {actions}
      </Row>
      {isExpanded && children}
    </Column>
  )
}

const styles = StyleSheet.create({
  section: { paddingBottom: SPACE.sm },
  toggle: { flex: 1, minHeight: TOUCH_SIZE, flexDirection: 'row', alignItems: 'center', gap: SPACE.sm },
  name: { flexShrink: 1 },
})
