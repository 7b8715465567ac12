import { Redirect, router, useLocalSearchParams } from 'expo-router'
import { type ComponentType, use, useEffect, useState } from 'react'

import { EmptyState } from '@/components/ui/EmptyState'
import { Screen } from '@/components/ui/screen/Screen'
import { ignoreSecondTap } from '@/components/ui/SecondTapShield'
import { SALE_SCREEN } from '@/constants/routes'
import { useChargeRefusal } from '@/hooks/useChargeRefusal'
import { POSCartContext } from '@/hooks/usePOSCart'
import { handleBack } from '@/services/domain/app-functions'
import {
  findPaymentContext,
  keepPaymentContext,
  type RoutePayment,
} from '@/services/domain/cart/kept-payment-context'
import { paymentContextOf } from '@/services/domain/cart/payment-context'
import { appEvents } from '@/services/platform/events'

import { type Sale, saleOf } from '../sale-of'

export interface PaymentRouteProps extends Omit<RoutePayment, keyof Sale> {
  sale: Sale
}

type Step = 'cash' | 'more-payment-methods' | 'payment-provider-selection' | 'finalize-payment'

/** The one way from a payment route to the next. */
export function openPaymentRoute(step: Step, payment: RoutePayment): void {
  ignoreSecondTap()
  router.push({ pathname: `/(auth)/(modals)/${step}`, params: { id: keepPaymentContext(payment) } })
}

/** A screen that charges what is kept under the id of its address; without an id, what the cart holds when it opens. */
export function paymentRoute(Body: ComponentType<PaymentRouteProps>) {
  return function PaymentRoute() {
    const { id } = useLocalSearchParams<{ id?: string }>()
    return <Charge key={id} id={id} Body={Body} />
  }
}

function Charge({ id, Body }: { id?: string; Body: ComponentType<PaymentRouteProps> }) {
  const cart = use(POSCartContext)!
  const [refusal] = useState(useChargeRefusal())
  const [payment, setPayment] = useState(() =>
    id ? findPaymentContext(id) : paymentContextOf(cart.getState()),
  )
  useEffect(() => appEvents.on('PAID_IN_BACKGROUND', () => setPayment(null)), [])

  if (!payment) return <Redirect href={SALE_SCREEN} />
  if (!id && refusal) {
    return (
      <Screen title="Payment" onBack={handleBack}>
        <EmptyState iconName="lock-closed-outline" title={refusal[0]} subtitle={refusal[1]} />
      </Screen>
    )
  }
  return <Body {...payment} sale={saleOf(payment)} />
}
