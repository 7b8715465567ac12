/*
 * Draws a search field that shrinks when focused, while "Cancel" slides in beside it. The text
 * belongs to the owner; only `inUse`, which drives both movements, is kept here. Focus turns it
 * on. Leaving the field turns it off if the text is empty, and `cancel` turns it off whatever the
 * text.
 */
import Ionicons from '@expo/vector-icons/Ionicons'
import { useRef, useState } from 'react'
import { StyleSheet, View, type TextInput, type TextInputProps } from 'react-native'
import Animated from 'react-native-reanimated'
import { AnimatedInput } from '@/components/ui/AnimatedInput'
import { Label } from '@/components/ui/Label'
import { glide } from '@/components/ui/motion'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ANIMATION_DURATION, RADIUS, SPACE, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

interface SearchbarProps {
  value: string
  onChangeText: (text: string) => void
  onFocus?: TextInputProps['onFocus']
  onBlur?: TextInputProps['onBlur']
  /**
   * Called last, when the text has been cleared and the field told to give up the focus.
   */
  onCancel?: () => void
  placeholder?: string
}

/** A search field that makes room for "Cancel" while it is in use. */
export function Searchbar({
  value,
  onChangeText,
  onFocus,
  onBlur,
  onCancel,
  placeholder = 'Search',
}: SearchbarProps) {
  const palette = usePalette()
  const input = useRef<TextInput>(null)
  const [inUse, setInUse] = useState(false)
  // Set when a pointer goes down on "Cancel". A ref, since the blur that follows must read it at
  // once, before another render.
  const isCancelling = useRef(false)

  // Cannot leave `inUse` to the blur. With "cat" typed, the blur handler may still see "cat" after
  // `onChangeText('')`, and it also holds back while `isCancelling` is set.
  const cancel = () => {
    setInUse(false)
    onChangeText('')
    input.current?.blur()
    onCancel?.()
  }

  return (
    <View style={styles.row}>
      <Animated.View style={[glide('width', ANIMATION_DURATION.D3), { width: inUse ? '85%' : '100%' }]}>
        <AnimatedInput
          ref={input}
          value={value}
          onChangeText={onChangeText}
          placeholder={placeholder}
          onFocus={(event) => {
            setInUse(true)
            // Clears the mark of an earlier cancel, so that a plain blur can close the empty field
            // again.
            isCancelling.current = false
            onFocus?.(event)
          }}
          onBlur={(event) => {
            // In a browser the press on "Cancel" takes the focus first: "Cancel" must not move away under it.
            if (!value && !isCancelling.current) setInUse(false)
            onBlur?.(event)
          }}
          leftIcon={<Ionicons name="search" size={20} color={palette.placeholderColor} />}
          borderRadius={RADIUS.md}
          containerStyle={styles.wrapper}
          fieldStyle={[styles.field, { backgroundColor: palette.background }]}
          inputStyle={styles.text}
        />
      </Animated.View>
      <Animated.View
        aria-hidden={!inUse}
        onPointerDown={() => (isCancelling.current = true)}
        style={[
          styles.cancel,
          glide(['opacity', 'transform'], ANIMATION_DURATION.D3),
          { opacity: inUse ? 1 : 0, transform: [{ translateX: inUse ? 0 : 50 }] },
        ]}
      >
        <PressableOpacity disabled={!inUse} onPress={cancel}>
          <Label numberOfLines={1}>Cancel</Label>
        </PressableOpacity>
      </Animated.View>
    </View>
  )
}

const styles = StyleSheet.create({
  // "Cancel" waits beyond the right edge.
  row: { flexDirection: 'row', alignItems: 'center', padding: SPACE.sm, overflow: 'hidden' },
  wrapper: { marginBottom: 0 },
  field: { height: TOUCH_SIZE, minHeight: 0 },
  text: { fontSize: 16, height: '100%' },
  cancel: { marginLeft: SPACE.sm },
})
