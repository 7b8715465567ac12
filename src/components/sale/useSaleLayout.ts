import { usePosLayout } from '@/hooks/layout/usePosLayout'

export const CART_WIDTH = 360
/** With its margins. In a narrower card, neither a name nor a price of five digits can be read. */
const LEAST_CARD_WIDTH = 150
/** Of a top bar with the operator's name, the search field and two buttons in one row. */
const LEAST_BAR_WIDTH = 500

/** What fits between the tabs and the cart. */
export function useSaleLayout() {
  const { isTablet, width, insets, sidebarWidth } = usePosLayout()
  const room = width - insets.left - sidebarWidth - CART_WIDTH
  return {
    isTablet,
    isSearchInTopBar: isTablet && room >= LEAST_BAR_WIDTH,
    gridColumns: Math.min(4, Math.max(2, Math.floor(room / LEAST_CARD_WIDTH))),
  }
}
