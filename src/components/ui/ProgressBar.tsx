import { StyleSheet, View } from 'react-native'

import { RADIUS } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import { colorOf, type Tone } from './Label'

/** `share` goes from 0 to 1. */
export function ProgressBar({
  label,
  share,
  tone = 'primary',
}: {
  label: string
  share: number
  tone?: Tone
}) {
  const palette = usePalette()
  const percent = Math.round(100 * Math.min(Math.max(share || 0, 0), 1))
  return (
    <View
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      style={[styles.bar, { backgroundColor: palette.borderColor }]}
    >
      <View style={[styles.bar, { width: `${percent}%`, backgroundColor: colorOf(tone, palette) }]} />
    </View>
  )
}

const styles = StyleSheet.create({ bar: { height: 8, borderRadius: RADIUS.round } })
