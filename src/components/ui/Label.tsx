import { StyleSheet, Text, type TextProps } from 'react-native'

import type { Palette } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

export type Tone =
  | 'plain'
  | 'muted'
  | 'primary'
  | 'success'
  | 'warning'
  | 'danger'
  | 'onPrimary'
  /** On a picture, or on a colour that is the same in both themes. */
  | 'white'
  | 'black'

export function colorOf(tone: Tone, palette: Palette): string {
  const named = { plain: palette.text, muted: palette.mutedText, primary: palette.primaryText }
  return { ...palette, ...named }[tone]
}

const kinds = StyleSheet.create({
  display: { fontSize: 32, lineHeight: 40, fontFamily: Fonts.bold },
  title: { fontSize: 22, lineHeight: 28, fontFamily: Fonts.bold },
  heading: { fontSize: 17, lineHeight: 22, fontFamily: Fonts.bold },
  strong: { fontSize: 15, lineHeight: 21, fontFamily: Fonts.bold },
  body: { fontSize: 15, lineHeight: 21, fontFamily: Fonts.regular },
  caption: { fontSize: 13, lineHeight: 18, fontFamily: Fonts.regular },
  overline: { fontSize: 12, lineHeight: 16, fontFamily: Fonts.bold, letterSpacing: 0.4 },
})

interface LabelProps extends TextProps {
  kind?: keyof typeof kinds
  tone?: Tone
  /** Takes the room that its row leaves, and gives way: for names. */
  fill?: boolean
  /** Never gives way: for amounts and quantities. */
  figure?: boolean
  center?: boolean
}

/** The text of lists and forms, the same size on phones and tablets. */
export function Label({ kind = 'body', tone = 'plain', fill, figure, center, style, ...text }: LabelProps) {
  const color = colorOf(tone, usePalette())
  return (
    <Text
      {...text}
      style={[
        kinds[kind],
        { color },
        fill && styles.fill,
        figure && styles.figure,
        center && styles.center,
        style,
      ]}
    />
  )
}

const styles = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  figure: { flexShrink: 0, fontVariant: ['tabular-nums'] },
  center: { textAlign: 'center' },
})
