import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import type { Table } from '@/types/table'

import { lookOf } from '../table-rules'
import { StatusDot } from './StatusDot'

const ENTRIES = ['available', 'occupied', 'reserved'].map(lookOf)

export function Legend({ tables }: { tables: readonly Table[] }) {
  const countOf = (status: string) => tables.filter((table) => lookOf(table.status).status === status).length
  return (
    <Row wrap style={styles.legend}>
      {ENTRIES.map(({ status, label, color }) => (
        <Row key={status} gap="xs">
          <StatusDot color={color} />
          <Label kind="caption" figure>{`${label} · ${countOf(status)}`}</Label>
        </Row>
      ))}
    </Row>
  )
}

const styles = StyleSheet.create({ legend: { paddingHorizontal: SPACE.xs, paddingBottom: SPACE.lg } })
