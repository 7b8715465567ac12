import Ionicons from '@expo/vector-icons/Ionicons'
import { useEffect, useRef, useState, type ReactNode, type RefObject } from 'react'
import { Pressable, StyleSheet, Text } from 'react-native'
import Swipeable, { type SwipeableMethods } from 'react-native-gesture-handler/ReanimatedSwipeable'

import { useMeantPress } from '@/components/ui/meant-press'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { removalTick, selectionTick } from '@/services/platform/device/haptics'

const DELETE_WIDTH = 88

export type OpenRowRef = RefObject<SwipeableMethods | null>

interface SwipeableCartRowProps {
  /** The line that the row shows now. */
  lineId: string
  backgroundColor: string
  /** The one row of the cart that stands open. */
  openRowRef: OpenRowRef
  onPress: () => void
  onDelete: () => void
  children: ReactNode
}

/** Drawn to the left, it uncovers a button that takes the line out of the cart. */
export function SwipeableCartRow({
  lineId,
  backgroundColor,
  openRowRef,
  onPress,
  onDelete,
  children,
}: SwipeableCartRowProps) {
  const row = useRef<SwipeableMethods>(null)
  const [isOpen, setOpen] = useState(false)
  // In a browser, the end of a drag and the tap that closes the row are presses too.
  const isPlainPress = useRef(true)
  const press = () => {
    if (isPlainPress.current) onPress()
    isPlainPress.current = true
  }

  // The list uses a row again for another line.
  useEffect(() => {
    if (row.current && row.current === openRowRef.current) row.current.close()
  }, [lineId, openRowRef])

  const open = () => {
    if (openRowRef.current !== row.current) openRowRef.current?.close()
    openRowRef.current = row.current
    setOpen(true)
    selectionTick()
  }
  const forget = () => {
    if (openRowRef.current === row.current) openRowRef.current = null
    setOpen(false)
  }
  const remove = () => {
    row.current?.close()
    removalTick()
    onDelete()
  }

  return (
    <Swipeable
      ref={row}
      friction={1}
      dragOffsetFromRightEdge={20}
      rightThreshold={DELETE_WIDTH / 2}
      overshootRight={false}
      enableTrackpadTwoFingerGesture
      onSwipeableOpenStartDrag={() => (isPlainPress.current = false)}
      onSwipeableWillOpen={open}
      onSwipeableWillClose={forget}
      renderRightActions={() => <SwipeDeleteAction isReachable={isOpen} onPress={remove} />}
    >
      <PressableOpacity
        // Comes before a press, which is told only when the row has begun to close.
        onStartShouldSetResponderCapture={() => {
          isPlainPress.current = !isOpen
          return false
        }}
        onPress={press}
        style={{ backgroundColor }}
      >
        {children}
      </PressableOpacity>
    </Swipeable>
  )
}

interface SwipeDeleteActionProps {
  /** While its row covers it, neither a keyboard nor a screen reader should come upon it. */
  isReachable: boolean
  onPress: () => void
}

export function SwipeDeleteAction({ isReachable, onPress }: SwipeDeleteActionProps) {
  const ifMeant = useMeantPress()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel="Remove item from cart"
      aria-hidden={!isReachable}
      disabled={!isReachable}
      onPress={(event) => ifMeant(event, onPress)}
      style={styles.action}
    >
      <Ionicons name="trash-outline" size={20} color="#ffffff" />
      <Text style={styles.label}>Delete</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  action: {
    width: DELETE_WIDTH,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    backgroundColor: '#dc2626',
  },
  label: { fontSize: 13, fontFamily: Fonts.bold, color: '#ffffff' },
})
