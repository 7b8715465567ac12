/*
 * Adds the sizes of the item dialogs to the tablet choice, insets and side padding that
 * `useAuthLayout` has worked out.
 */
import { PADDING } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'

const TABLET = {
  contentPaddingHorizontalWide: 100,
  sectionTitleSize: 24,
  headerTitleSize: 28,
  itemPreviewWidth: 200,
  itemPreviewHeight: 130,
  gridDirection: 'row',
  variationContentPadding: 80,
  saveButtonMinWidth: 80,
} as const

const PHONE = {
  contentPaddingHorizontalWide: PADDING.md,
  sectionTitleSize: 18,
  headerTitleSize: 17,
  itemPreviewWidth: 140,
  itemPreviewHeight: 100,
  gridDirection: 'column',
  variationContentPadding: PADDING.md,
  saveButtonMinWidth: 0,
} as const

export function useItemModalLayout() {
  const { isTablet, insets, contentPaddingHorizontal, backButtonSize } = useAuthLayout()
  // `backButtonSize` goes out as `headerButtonSize`, 56 on a tablet and 44 on a phone, so both
  // kinds of screen share one value.
  return {
    isTablet,
    insets,
    contentPaddingHorizontal,
    headerButtonSize: backButtonSize,
    ...(isTablet ? TABLET : PHONE),
  }
}
