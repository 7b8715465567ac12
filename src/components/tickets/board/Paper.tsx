import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'

import { colorOf, Label, type Tone } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { RADIUS } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

// The look of a paper ticket

const NOTCH = 14

export function Paper({ isUnsent, children }: { isUnsent?: boolean; children: ReactNode }) {
  const { warning, outline } = usePalette()
  const border = isUnsent
    ? { borderWidth: 2, borderColor: warning }
    : { borderWidth: 1, borderColor: outline }
  return <View style={[styles.paper, border]}>{children}</View>
}

interface PaperHeadProps {
  title: string
  subtitle?: string
  age: string
  tone?: Tone
  /** At the right, one below the other. */
  children: ReactNode
}

export function PaperHead({ title, subtitle, age, tone, children }: PaperHeadProps) {
  const palette = usePalette()
  const notch = [styles.notch, { backgroundColor: palette.background, borderColor: palette.outline }]
  return (
    <View style={{ backgroundColor: tone ? `${colorOf(tone, palette)}1f` : palette.modalMutedSurface }}>
      <Perforation borderStyle="dotted" />
      <Row padding="md" gap="sm" style={styles.head}>
        <Column fill gap="xs">
          <Label kind="heading" numberOfLines={2}>
            {title}
          </Label>
          {subtitle && (
            <Label kind="strong" numberOfLines={2}>
              {subtitle}
            </Label>
          )}
          <Label kind="caption" tone="muted">
            {age}
          </Label>
        </Column>
        <Column gap={0} style={styles.marks}>
          {children}
        </Column>
      </Row>
      <Perforation borderStyle="dashed" />
      <View style={[notch, { left: -NOTCH / 2 }]} />
      <View style={[notch, { right: -NOTCH / 2 }]} />
    </View>
  )
}

/** Android draws a broken border only around a whole box, so only the upper edge of one is shown. */
function Perforation({ borderStyle }: { borderStyle: 'dotted' | 'dashed' }) {
  return (
    <View style={styles.perforation}>
      <View style={{ height: 4, borderWidth: 1, borderStyle, borderColor: usePalette().outline }} />
    </View>
  )
}

const styles = StyleSheet.create({
  paper: { flexGrow: 1, overflow: 'hidden', borderRadius: RADIUS.sm },
  head: { alignItems: 'flex-start' },
  marks: { maxWidth: '45%', alignItems: 'flex-end' },
  perforation: { height: 1, overflow: 'hidden' },
  notch: {
    position: 'absolute',
    bottom: -NOTCH / 2,
    width: NOTCH,
    height: NOTCH,
    borderWidth: 1,
    borderRadius: RADIUS.round,
  },
})
