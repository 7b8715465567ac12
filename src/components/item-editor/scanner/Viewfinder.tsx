/*
 * Lays a dimmed layer with four corner marks and a hint over the children it is given. The
 * children come first and the layer after them, which puts it on top. It keeps no state.
 */
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'

import { Label } from '@/components/ui/Label'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

const LINE = 4
/**
 * Each entry is pinned to two edges and draws only the two borders that meet there, so together
 * they suggest a square with open sides. The list is fixed, so the index can serve as key.
 */
const CORNERS = [
  { top: 0, left: 0, borderTopWidth: LINE, borderLeftWidth: LINE },
  { top: 0, right: 0, borderTopWidth: LINE, borderRightWidth: LINE },
  { bottom: 0, left: 0, borderBottomWidth: LINE, borderLeftWidth: LINE },
  { bottom: 0, right: 0, borderBottomWidth: LINE, borderRightWidth: LINE },
]

/** The frame over the camera's picture is only a guide: a code counts wherever it is seen. */
export function Viewfinder({ children }: { children: ReactNode }) {
  const { white } = usePalette()
  return (
    <View style={styles.picture}>
      {children}
      <View style={[StyleSheet.absoluteFill, styles.dimmed]}>
        <View style={styles.frame}>
          {CORNERS.map((corner, index) => (
            <View key={index} style={[styles.corner, corner, { borderColor: white }]} />
          ))}
        </View>
        <Label kind="strong" tone="white" center>
          Position the barcode within the frame
        </Label>
      </View>
    </View>
  )
}

/**
 * The frame is 250 square but may shrink in height where space is short.
 */
const styles = StyleSheet.create({
  picture: { flex: 1, backgroundColor: 'black' },
  dimmed: {
    alignItems: 'center',
    justifyContent: 'center',
    gap: SPACE.xl,
    padding: SPACE.lg,
    backgroundColor: 'rgba(0, 0, 0, 0.45)',
  },
  frame: { width: 250, height: 250, flexShrink: 1 },
  corner: { position: 'absolute', width: SPACE.xxl, height: SPACE.xxl },
})
