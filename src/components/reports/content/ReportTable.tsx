/*
 * Draws a titled table in three parts that stack without gaps: a head with the column titles, one
 * bordered line for each row, and a foot that closes the frame. Head and lines have no bottom
 * border, so the top edge of each line closes the part above it, and the last line runs open into
 * the foot. The frame therefore looks whole only in that order. ReportTable stacks the parts at
 * once, while a recycling list can place them itself.
 */
import { StyleSheet, View } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { RADIUS, SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { formatCount } from '@/utils/number-format'

import { useReportMoney } from '../charts/useReportMoney'

export interface TableRow {
  name: string
  /** Under the name. */
  detail?: string
  count?: number
  amount: number
}

export interface Table {
  title: string
  /**
   * Without a count title the head leaves out that cell, but each line decides by its own count.
   * Rows under such a head should therefore carry no count, or the columns stop matching.
   */
  columns: { name: string; count?: string; amount: string }
  rows: readonly TableRow[]
  /**
   * Takes a line of its own under the column titles, and only while rows is empty.
   */
  empty?: string
}

// Head, lines and foot each draw their share of the frame, so that a long table can recycle its lines.

export function TableHead({ title, columns, rows, empty }: Table) {
  const { borderColor, modalMutedSurface } = usePalette()
  const heading = { kind: 'overline', tone: 'muted' } as const
  return (
    <Section title={title}>
      <View>
        <Row gap="sm" style={[styles.line, styles.head, { borderColor, backgroundColor: modalMutedSurface }]}>
          <Label {...heading} fill>
            {columns.name}
          </Label>
          {columns.count ? (
            <Label {...heading} center style={styles.countTitle}>
              {columns.count}
            </Label>
          ) : null}
          <Label {...heading} style={styles.amount}>
            {columns.amount}
          </Label>
        </Row>
        {rows.length === 0 && empty ? (
          <View style={[styles.line, { borderColor }]}>
            <Label tone="muted" center>
              {empty}
            </Label>
          </View>
        ) : null}
      </View>
    </Section>
  )
}

export function TableLine({ name, detail, count, amount }: TableRow) {
  const { borderColor } = usePalette()
  const money = useReportMoney()(amount)
  // Compared with undefined rather than tested for truth, so a count of 0 is still formatted and
  // not taken for a missing one.
  const quantity = count === undefined ? null : formatCount(count)
  return (
    <Row
      accessible
      role="group"
      aria-label={[name, quantity, money].filter(Boolean).join(', ')}
      gap="sm"
      style={[styles.line, { borderColor }]}
    >
      <Column fill gap={0}>
        <Label numberOfLines={1}>{name}</Label>
        {detail ? (
          <Label kind="caption" tone="muted" numberOfLines={1}>
            {detail}
          </Label>
        ) : null}
      </Column>
      {quantity ? (
        <Label figure center style={styles.count}>
          {quantity}
        </Label>
      ) : null}
      <Label kind="strong" figure style={styles.amount}>
        {money}
      </Label>
    </Row>
  )
}

export function TableFoot() {
  return <View style={[styles.foot, { borderColor: usePalette().borderColor }]} />
}

/** A table of a few rows. */
export function ReportTable(table: Table) {
  // The place serves as the key because a row carries no id and two rows may share a name.
  return (
    <View>
      <TableHead {...table} />
      {table.rows.map((row, place) => (
        <TableLine key={place} {...row} />
      ))}
      <TableFoot />
    </View>
  )
}

/**
 * The count title is held to exactly this width, while a figure takes it as a minimum and may grow
 * past it.
 */
const COUNT_WIDTH = 44

const styles = StyleSheet.create({
  line: { padding: SPACE.md, borderWidth: 1, borderBottomWidth: 0 },
  head: { paddingVertical: SPACE.sm, borderTopLeftRadius: RADIUS.md, borderTopRightRadius: RADIUS.md },
  foot: {
    height: SPACE.sm,
    borderWidth: 1,
    borderTopWidth: 0,
    borderBottomLeftRadius: RADIUS.md,
    borderBottomRightRadius: RADIUS.md,
  },
  countTitle: { width: COUNT_WIDTH },
  count: { minWidth: COUNT_WIDTH },
  amount: { minWidth: 132, textAlign: 'right' },
})
