/*
 * Draws a fixed palette as a group of radio buttons and reports the value of the one pressed. The
 * choice itself belongs to the parent, which passes it back as `chosen`.
 */
import { StyleSheet, View } from 'react-native'

import { Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { RADIUS, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

/** Stored exactly as written. The names are what a screen reader says. */
const TILE_COLORS = {
  Grey: '#D9D9D9',
  'Dark red': '#9B0027',
  Red: '#D6001C',
  Orange: '#FF703A',
  Amber: '#FFA337',
  Yellow: '#FFC300',
  'Light brown': '#A6774A',
  Brown: '#77552B',
  'Dark green': '#008B30',
  Green: '#009844',
  Purple: '#801cfc',
  Blue: '#1867FF',
  Violet: '#8457FF',
  Pink: '#E03DBC',
}

/**
 * The comparison is exact, including upper and lower case: "#801CFC" would not mark Purple. With
 * null or a colour outside the palette no swatch is marked.
 */
export function Swatches({ chosen, onChoose }: { chosen: string | null; onChoose: (color: string) => void }) {
  const { text } = usePalette()
  // The ring is transparent rather than absent when not chosen, so nothing shifts on a press.
  // Padding and border add 6 on each side, 12 to the swatch's width.
  return (
    <Row wrap role="radiogroup" style={styles.grid}>
      {Object.entries(TILE_COLORS).map(([name, color]) => (
        <PressableOpacity
          key={color}
          accessibilityRole="radio"
          accessibilityLabel={name}
          aria-checked={color === chosen}
          onPress={() => onChoose(color)}
          style={[styles.ring, { borderColor: color === chosen ? text : 'transparent' }]}
        >
          <View style={[styles.swatch, { backgroundColor: color }]} />
        </PressableOpacity>
      ))}
    </Row>
  )
}

const styles = StyleSheet.create({
  grid: { justifyContent: 'center' },
  ring: { padding: 3, borderWidth: 3, borderRadius: RADIUS.round },
  swatch: { width: TOUCH_SIZE, height: TOUCH_SIZE, borderRadius: RADIUS.round },
})
