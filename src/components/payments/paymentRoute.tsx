import { router, useFocusEffect, useLocalSearchParams } from 'expo-router'
import { type ComponentType, use, useCallback, useEffect, useState } from 'react'

import { EmptyState } from '@/components/ui/EmptyState'
import { Screen } from '@/components/ui/screen/Screen'
import { useChargeRefusal } from '@/hooks/useChargeRefusal'
import { POSCartContext } from '@/hooks/usePOSCart'
import { findSaleId } from '@/services/app/checkout/phone-requests/sale-id'
import { handleBack } from '@/services/domain/app-functions'
import type { POSCart } from '@/services/domain/cart/cart-store'
import {
  findPaymentContext,
  savePaymentContext,
  type RoutePayment,
} from '@/services/domain/cart/saved-payment-context'
import { paymentContextOf } from '@/services/domain/cart/payment-context'
import { appEvents } from '@/services/platform/events'

import { BackToSale } from './BackToSale'
import { type Sale, saleOf } from './sale-of'

export interface PaymentRouteProps extends Omit<RoutePayment, keyof Sale> {
  sale: Sale
}

type Step = 'cash' | 'more-payment-methods' | 'payment-provider-selection' | 'finalize-payment'

/** The one way from a payment route to the next. */
export function openPaymentRoute(step: Step, payment: RoutePayment): void {
  router.push({ pathname: `/(auth)/(modals)/${step}`, params: { id: savePaymentContext(payment) } })
}

/** A screen that charges the sale saved under the id in its address or, without an id, the cart. */
export function paymentRoute(Body: ComponentType<PaymentRouteProps>) {
  return function PaymentRoute() {
    const { id } = useLocalSearchParams<{ id?: string }>()
    return <Charge key={id} id={id} Body={Body} />
  }
}

const outlineOf = ({ amount, customerId, cartItems }: Sale) =>
  JSON.stringify([amount, customerId, cartItems.map(({ id, quantity }) => [id, quantity])])

/** False once the sale is paid on another screen, or the cart has been changed. */
function isStillDue(sale: Sale, id: string | undefined, cart: POSCart): boolean {
  if (id && !findPaymentContext(id)) return false
  // A reload of the page empties the cart, but the saved sale is still due.
  if (id && (sale.source !== 'library' || cart.items.length === 0)) return true
  return outlineOf(sale) === outlineOf(saleOf(paymentContextOf(cart)))
}

function Charge({ id, Body }: { id?: string; Body: ComponentType<PaymentRouteProps> }) {
  const cart = use(POSCartContext)!
  const [refusal] = useState(useChargeRefusal())
  const [payment, setPayment] = useState(() =>
    id ? findPaymentContext(id) : paymentContextOf(cart.getState()),
  )
  useEffect(
    () =>
      appEvents.on('PAID_IN_BACKGROUND', (saleId) =>
        setPayment((due) => (due && findSaleId(saleOf(due).cartItems) === saleId ? null : due)),
      ),
    [],
  )
  useFocusEffect(
    useCallback(() => {
      if (payment && !isStillDue(saleOf(payment), id, cart.getState())) setPayment(null)
    }, [payment, id, cart]),
  )

  if (!payment) return <BackToSale />
  if (refusal) {
    return (
      <Screen title="Payment" onBack={handleBack}>
        <EmptyState iconName="lock-closed-outline" title={refusal[0]} subtitle={refusal[1]} />
      </Screen>
    )
  }
  return <Body {...payment} sale={saleOf(payment)} />
}
