import { useWindowDimensions } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'

import { useKeyboardAwareHeight } from '@/hooks/layout/useKeyboardAwareHeight'

interface Options {
  visible: boolean
  maxHeight?: number
  minHeight?: number
}

/** Places a dialog card at the top of the window and keeps it above the on-screen keyboard. */
export function useKeyboardShrinkingModalHeight({ visible, maxHeight = Infinity, minHeight = 240 }: Options) {
  const { height } = useWindowDimensions()
  const insets = useSafeAreaInsets()

  const dialogTop = Math.max(insets.top + 8, 16)
  const bottomPad = Math.max(insets.bottom, 16)
  const baseHeight = Math.min(maxHeight, Math.max(minHeight, height - dialogTop - bottomPad))

  const animatedHeight = useKeyboardAwareHeight({ visible, baseHeight, minHeight, top: dialogTop })
  return { animatedHeight, dialogTop, bottomPad, baseHeight }
}
