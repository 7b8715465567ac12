/*
 * Picks one of two sets of payment sizes by the tablet choice of `useAuthLayout`, and passes on
 * that hook's window and padding values.
 */
import { SPACE } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'

const TABLET = {
  sheetPaddingHorizontal: 24,
  listRowPaddingHorizontal: 24,
  amountFontSizeLarge: 48,
  amountFontSize: 40,
  amountFontSizeCash: 80,
  listRowTitleSize: 17,
  recordButtonPaddingVertical: 24,
  tenderButtonHeight: 72,
  tenderButtonFontSize: 24,
  successContentPaddingHorizontal: 300,
  receiptQuestionFontSize: 40,
  receiptButtonPaddingVertical: 40,
  receiptButtonFontSize: 24,
  changeTitleFontSize: 36,
}

/**
 * The type makes the compiler refuse a size that is missing here or unknown to `TABLET`. This
 * works because `TABLET` has no `as const`: its values are plain numbers, so the phone's may
 * differ.
 */
const PHONE: typeof TABLET = {
  sheetPaddingHorizontal: SPACE.lg,
  listRowPaddingHorizontal: SPACE.lg,
  amountFontSizeLarge: 34,
  amountFontSize: 30,
  amountFontSizeCash: 48,
  listRowTitleSize: 16,
  recordButtonPaddingVertical: 18,
  tenderButtonHeight: 56,
  tenderButtonFontSize: 18,
  successContentPaddingHorizontal: SPACE.lg,
  receiptQuestionFontSize: 22,
  receiptButtonPaddingVertical: 18,
  receiptButtonFontSize: 17,
  changeTitleFontSize: 26,
}

export function usePaymentModalLayout() {
  const { isTablet, insets, width, contentPaddingHorizontal } = useAuthLayout()
  return { isTablet, insets, width, contentPaddingHorizontal, ...(isTablet ? TABLET : PHONE) }
}
