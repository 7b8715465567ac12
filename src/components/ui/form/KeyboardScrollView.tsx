import { useEffect, useRef, type ReactNode } from 'react'
import {
  Keyboard,
  Platform,
  ScrollView,
  StyleSheet,
  View,
  type HostInstance,
  type ScrollViewProps,
  type StyleProp,
  type ViewStyle,
} from 'react-native'

const ROOM_BELOW_FIELD = 28
/** By then a sheet has given way to the keyboard. */
const KEYBOARD_SETTLED_MS = 260
/** A browser takes any scrolling for a drag, also that which reveals a field: the typing would end in mid-number. */
const DISMISS_MODE = Platform.OS === 'web' ? 'none' : 'on-drag'

interface KeyboardScrollViewProps extends Pick<ScrollViewProps, 'refreshControl'> {
  contentContainerStyle?: StyleProp<ViewStyle>
  children: ReactNode
}

/** Scrolls the field that is typed in above the keyboard. */
export function KeyboardScrollView({
  contentContainerStyle,
  refreshControl,
  children,
}: KeyboardScrollViewProps) {
  const area = useRef<View>(null)
  const content = useRef<ScrollView>(null)
  const offset = useRef(0)
  const focusedInput = useRef<HostInstance>(null)

  const revealFocusedInput = () =>
    area.current?.measureInWindow((_left, areaTop, _width, areaHeight) =>
      focusedInput.current?.measureInWindow((_x, top, _fieldWidth, height) => {
        const hidden = top + height + ROOM_BELOW_FIELD - (areaTop + areaHeight)
        if (hidden > 0) content.current?.scrollTo({ y: offset.current + hidden })
      }),
    )

  useEffect(() => {
    let reveal: ReturnType<typeof setTimeout>
    const shown = Keyboard.addListener('keyboardDidShow', () => {
      clearTimeout(reveal)
      reveal = setTimeout(revealFocusedInput, KEYBOARD_SETTLED_MS)
    })
    return () => {
      clearTimeout(reveal)
      shown.remove()
    }
  }, [])

  return (
    <View
      ref={area}
      style={styles.area}
      onFocus={({ target }) => {
        focusedInput.current = target
        requestAnimationFrame(revealFocusedInput)
      }}
    >
      <ScrollView
        ref={content}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode={DISMISS_MODE}
        automaticallyAdjustKeyboardInsets={false}
        scrollEventThrottle={16}
        onScroll={({ nativeEvent }) => (offset.current = nativeEvent.contentOffset.y)}
        contentContainerStyle={contentContainerStyle}
        refreshControl={refreshControl}
      >
        {children}
      </ScrollView>
    </View>
  )
}

const styles = StyleSheet.create({ area: { flexGrow: 1, flexShrink: 1 } })
