import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { SPACE } from '@/constants/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { Table } from '@/types/table'
import { capitalized } from '@/utils/names'

import { Seats } from '../Seats'
import { lookOf } from '../table-rules'

const COLUMNS = [
  { title: 'NAME', flex: 2 },
  { title: 'SEATS', flex: 1.2 },
  { title: 'STATUS', flex: 1.8 },
  { title: 'SHAPE', flex: 1.4 },
  { title: 'ACTIONS', flex: 1.2 },
]

interface Actions {
  onEdit: (table: Table) => void
  onDelete: (table: Table) => void
}

/** Five columns on a tablet; a phone has no room for them, and gives each table two lines. */
export function TableList({ tables, ...actions }: Actions & { tables: readonly Table[] }) {
  const hasColumns = useIsTablet()
  if (tables.length === 0) {
    return (
      <Card>
        <Label tone="muted">No tables on this floor yet. Tap + to add one.</Label>
      </Card>
    )
  }
  const titles = COLUMNS.map(({ title }) => (
    <Label key={title} kind="overline" tone="muted">
      {title}
    </Label>
  ))
  return (
    <Section rows>
      {hasColumns && <Columns cells={titles} />}
      {tables.map((table) => (
        <TableRow key={table.id} table={table} hasColumns={hasColumns} {...actions} />
      ))}
    </Section>
  )
}

function Columns({ cells }: { cells: ReactNode[] }) {
  return (
    <Row style={styles.row}>
      {COLUMNS.map(({ title, flex }, index) => (
        <Row key={title} fill style={{ flex }}>
          {cells[index]}
        </Row>
      ))}
    </Row>
  )
}

function TableRow({ table, hasColumns, onEdit, onDelete }: Actions & { table: Table; hasColumns: boolean }) {
  const { label, tone } = lookOf(table.status)
  const shapeName = table.shape || 'square'
  const name = (
    <Label kind="strong" numberOfLines={1} style={styles.name}>
      {table.name}
    </Label>
  )
  const seats = <Seats count={table.seats} />
  const status = <StatusBadge icon="ellipse" label={label} tone={tone} />
  const shape = (
    <Row gap="xs">
      <Icon name={shapeName === 'round' ? 'ellipse-outline' : 'square-outline'} size={15} tone="muted" />
      <Label kind="caption">{capitalized(shapeName)}</Label>
    </Row>
  )
  const buttons = (
    <Row gap={0}>
      <IconButton bare icon="pencil-outline" label={`Edit ${table.name}`} onPress={() => onEdit(table)} />
      <IconButton
        bare
        icon="trash-outline"
        tone="danger"
        label={`Delete ${table.name}`}
        onPress={() => onDelete(table)}
      />
    </Row>
  )

  if (hasColumns) return <Columns cells={[name, seats, status, shape, buttons]} />
  return (
    <Row gap="xs" style={styles.row}>
      <Column fill gap="xs">
        {name}
        <Row wrap gap="sm">
          {seats}
          {status}
          {shape}
        </Row>
      </Column>
      {buttons}
    </Row>
  )
}

const styles = StyleSheet.create({
  row: { paddingLeft: SPACE.lg, paddingVertical: SPACE.sm },
  name: { flexShrink: 1 },
})
