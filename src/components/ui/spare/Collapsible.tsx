/*
 * Draws a titled box whose content area glides between no height and one fixed height. A single
 * `open` flag drives the border colour, the sign, the height and what assistive tools are told, so
 * they change together. The children stay mounted while the box is closed, and so keep their
 * state.
 */
import Ionicons from '@expo/vector-icons/Ionicons'
import { useState, type ReactNode } from 'react'
import { ScrollView, StyleSheet } from 'react-native'
import Animated from 'react-native-reanimated'
import { glide } from '@/components/ui/motion'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { ThemedView } from '@/components/ui/ThemedView'
import { Fonts } from '@/constants/Fonts'
import {
  ANIMATION_DURATION,
  BORDER_RADIUS,
  BORDER_WIDTH,
  BUTTON_HEIGHT,
  ICON_SIZE,
  MARGIN,
  PADDING,
} from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

/** A box that its title opens and closes. Open, it is always of the same height; longer content scrolls. */
export function Collapsible({ title, children }: { title: string; children?: ReactNode }) {
  const palette = usePalette()
  // The box starts closed, and its owner can neither read nor set this.
  const [open, setOpen] = useState(false)
  // Shared by the heading and the content: a press on the open content closes the box too. While
  // closed, the content's own pressable is disabled, so only the heading can open it.
  const toggle = () => setOpen(!open)

  return (
    <ThemedView style={[styles.box, { borderColor: open ? palette.primary : palette.borderColor }]}>
      <PressableOpacity aria-expanded={open} onPress={toggle} style={styles.heading}>
        <ThemedText style={styles.title}>{title}</ThemedText>
        <Animated.View
          style={[
            styles.sign,
            glide('transform', ANIMATION_DURATION.D3),
            { transform: [{ rotate: open ? '-180deg' : '0deg' }] },
          ]}
        >
          <Ionicons aria-hidden name={open ? 'remove' : 'add'} size={ICON_SIZE.xs} color={palette.text} />
        </Animated.View>
      </PressableOpacity>
      <Animated.View
        aria-hidden={!open}
        style={[
          styles.content,
          glide('height', ANIMATION_DURATION.D3),
          { height: open ? BUTTON_HEIGHT.sm : 0 },
        ]}
      >
        <ScrollView
          keyboardShouldPersistTaps="handled"
          nestedScrollEnabled
          showsVerticalScrollIndicator={false}
        >
          <PressableOpacity disabled={!open} onPress={toggle}>
            {children}
          </PressableOpacity>
        </ScrollView>
      </Animated.View>
    </ThemedView>
  )
}

/**
 * `content` must hide its overflow, because the children are still drawn at height 0 and would
 * otherwise spill out below the heading. `title` takes the free width and pushes the sign to the
 * right edge.
 */
const styles = StyleSheet.create({
  box: { borderRadius: BORDER_RADIUS.sm, borderWidth: BORDER_WIDTH.sm, padding: PADDING.sm },
  heading: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: PADDING.sm },
  title: { flex: 1, fontFamily: Fonts.bold },
  sign: { marginVertical: MARGIN.md },
  content: { overflow: 'hidden', paddingHorizontal: PADDING.sm },
})
