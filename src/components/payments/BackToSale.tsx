import { router, useFocusEffect } from 'expo-router'

import { SALE_SCREEN } from '@/constants/routes'

// Not `replace`: with a sale screen beneath, that would mount a second one, and a third after the next sale.
export const backToSale = (): void => router.dismissTo(SALE_SCREEN)

/** In place of a screen that has nothing to charge or to show. */
export function BackToSale() {
  useFocusEffect(backToSale)
  return null
}
