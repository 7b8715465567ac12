import { Children, Fragment, type ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Card, Column, Divider, Row } from '@/components/ui/layout'

interface SectionProps {
  title?: string
  description?: string
  /** At the right of the title. */
  action?: ReactNode
  /** Its children are rows: they stand in a card, with lines between them. */
  rows?: boolean
  children?: ReactNode
}

export function Section({ title, description, action, rows, children }: SectionProps) {
  return (
    <Column gap="sm">
      {title ? (
        <Row>
          <Label accessibilityRole="header" kind="heading" fill>
            {title}
          </Label>
          {action}
        </Row>
      ) : null}
      {description ? (
        <Label kind="caption" tone="muted">
          {description}
        </Label>
      ) : null}
      {rows ? (
        <Card gap={0} style={styles.rows}>
          {Children.toArray(children).map((row, index) => (
            <Fragment key={(row as { key?: string }).key ?? index}>
              {index > 0 && <Divider />}
              {row}
            </Fragment>
          ))}
        </Card>
      ) : (
        <Column>{children}</Column>
      )}
    </Column>
  )
}

const styles = StyleSheet.create({ rows: { padding: 0, overflow: 'hidden' } })
