import { useIsShown } from '@/hooks/useIsShown'
import { nameSale, titleFor } from '@/services/domain/cart/whose-payment'
import { showAlert } from '@/services/platform/device/alert'
import type { CartLine } from '@/types/cart'

/** Tells how a payment went. If the cashier has left its screen for the next customer, it also names the sale. */
export function useSaleAlert(cartItems?: readonly CartLine[]) {
  const isShown = useIsShown()
  return async (title: string, message: string, onRead?: () => void): Promise<void> =>
    showAlert(isShown() ? title : titleFor(await nameSale(cartItems), title), message, [
      { text: 'OK', onPress: () => isShown() && onRead?.() },
    ])
}
