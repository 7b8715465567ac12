import { StyleSheet, View, type ViewProps } from 'react-native'

import { RADIUS, SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

type Space = keyof typeof SPACE

interface BoxProps extends ViewProps {
  gap?: Space | 0
  padding?: Space
  /** Takes the room that is left. */
  fill?: boolean
}

export function Column({ gap = 'md', padding, fill, style, ...view }: BoxProps) {
  const spacing = { gap: gap && SPACE[gap], padding: padding && SPACE[padding] }
  return <View {...view} style={[spacing, fill && styles.fill, style]} />
}

export function Row({ wrap, between, style, ...box }: BoxProps & { wrap?: boolean; between?: boolean }) {
  return <Column {...box} style={[styles.row, wrap && styles.wrap, between && styles.between, style]} />
}

export function Card({ padding = 'lg', style, ...box }: BoxProps) {
  const { borderColor, background } = usePalette()
  const colors = { borderColor, backgroundColor: background }
  return <Column {...box} padding={padding} style={[styles.card, colors, style]} />
}

export function Divider() {
  return <View style={{ height: 1, backgroundColor: usePalette().borderColor }} />
}

const styles = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  row: { flexDirection: 'row', alignItems: 'center' },
  wrap: { flexWrap: 'wrap' },
  between: { justifyContent: 'space-between' },
  card: { borderWidth: 1, borderRadius: RADIUS.md, borderCurve: 'continuous' },
})
