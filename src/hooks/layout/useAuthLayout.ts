/*
 * Derives the sizes of full-screen forms from the window, the safe area and `useIsTablet`. Other
 * layout hooks build on the result, so a changed field reaches them too.
 */
import { useWindowDimensions } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'

import { PADDING } from '@/constants/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

const FORM_WIDTH = 560

const TABLET = {
  titleFontSize: 32,
  bodyFontSize: 18,
  buttonHeight: 64,
  buttonFontSize: 20,
  backButtonSize: 56,
  onboardingButtonDirection: 'row',
} as const

const PHONE = {
  titleFontSize: 28,
  bodyFontSize: 16,
  buttonHeight: 52,
  buttonFontSize: 17,
  backButtonSize: 44,
  onboardingButtonDirection: 'column',
} as const

/** Sizes of the full-screen forms; on a tablet they are a column in the middle. */
export function useAuthLayout() {
  const { width, height } = useWindowDimensions()
  const insets = useSafeAreaInsets()
  const isTablet = useIsTablet()

  // A tablet device in a narrow window still keeps `PADDING.lg` at the sides. The phone heading is
  // a tenth of the width up to 40: a width of 390 gives 39.
  return {
    isTablet,
    width,
    height,
    insets,
    ...(isTablet ? TABLET : PHONE),
    contentPaddingHorizontal: isTablet ? Math.max(PADDING.lg, (width - FORM_WIDTH) / 2) : PADDING.md,
    contentMaxWidth: isTablet ? FORM_WIDTH : width - 2 * PADDING.md,
    headerPaddingTop: insets.top + (isTablet ? 16 : 4),
    onboardingHeadingSize: isTablet ? 74 : Math.min(40, width * 0.1),
  }
}
