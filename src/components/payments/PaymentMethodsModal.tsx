import { useEffect, useEffectEvent, useState } from 'react'
import { StyleSheet, useWindowDimensions } from 'react-native'
import Animated from 'react-native-reanimated'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { EmptyState } from '@/components/ui/EmptyState'
import { slideIn } from '@/components/ui/motion'
import { Notice } from '@/components/ui/Notice'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { handleBack } from '@/services/domain/app-functions'
import { findSaleId } from '@/services/app/checkout/phone-requests/sale-id'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { appEvents } from '@/services/platform/events'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { PaymentContext } from '@/types/cart'

import { PickerBody } from './picker/PickerBody'
import { useShortage } from './picker/useShortage'
import { useTicketClosure } from './picker/useTicketClosure'
import { headerOf, MAIN_LIST, type PickerView, viewBefore } from './picker/views'
import { saleOf } from './sale-of'
import { useSaleName } from './useSaleName'
import { usePaymentSheet } from './usePaymentSheet'

const SLIDE_MS = 240
const MAX_WIDTH = 700

interface PaymentMethodsModalProps extends PaymentContext {
  visible?: boolean
  /** Hides the picker; without it, closing navigates back. */
  onClose?: () => void
}

/** How is this sale paid? Every showing starts on the main list. */
export function PaymentMethodsModal({ visible = true, onClose, ...context }: PaymentMethodsModalProps) {
  return visible ? <Picker context={context} onClose={onClose} /> : null
}

/** During a split the caller passes only the part due now, but the cashier may split the whole anew. */
function findSplitSale(): PaymentContext | null {
  const { isActive, ctx, totalAmount } = useSplitPaymentStore.getState()
  return isActive ? { ...ctx, amount: totalAmount } : null
}

function Picker({ context, onClose }: { context: PaymentContext; onClose?: () => void }) {
  const formatMoney = useCurrencyFormatter()
  const width = Math.min(useWindowDimensions().width, MAX_WIDTH)
  const [splitSale] = useState(findSplitSale)
  const sale = saleOf({ ...context, ...splitSale })
  const amount = useSplitPaymentStore((split) => (split.isActive ? split.currentAmount() : sale.amount))
  const isPartlyPaid = useSplitPaymentStore((split) => split.results.length > 0)
  const closure = useTicketClosure(findTicketIdOf(sale.cartItems), isPartlyPaid)
  const shortage = useShortage(sale.cartItems)

  const [{ view, from }, setStep] = useState({ view: MAIN_LIST, from: 0 })
  // Once a phone has been asked, this very sale may have taken the last piece out of stock.
  const isPaying = view.name === 'finalize' || view.name === 'mobileMoney' || view.name === 'creditSale'
  // A split that has taken money must be finished: only then is that money recorded.
  const refusal = isPartlyPaid ? null : (closure ?? (isPaying ? null : shortage))

  const navigateInPlace = (next: PickerView, direction = 'forward') =>
    setStep({ view: next, from: direction === 'back' ? -width : width })

  usePaymentSheet({
    name: 'PaymentMethodsModal',
    onClose,
    opened: ['open_payment_methods', { amountFromParams: context.amount ?? 0, source: sale.source }],
    closed: 'close_payment_methods',
  })
  const close = onClose ?? handleBack
  const closeAsPaid = useEffectEvent((saleId: string | null) => {
    if (saleId === findSaleId(sale.cartItems)) close()
  })
  useEffect(() => appEvents.on('PAID_IN_BACKGROUND', (saleId) => closeAsPaid(saleId)), [])
  // As a route, the picker has no `onClose`: the payment-success screen takes its place.
  const closeAsHandedOver = useEffectEvent(() => onClose?.())
  useEffect(() => appEvents.on('PAYMENT_HANDED_OVER', () => closeAsHandedOver()), [])

  const isMain = view.name === 'main'
  const saleName = useSaleName(sale.cartItems)
  const { title, subtitle } = headerOf(view, formatMoney(sale.amount), formatMoney(amount))
  return (
    <CenteredModalSheet
      visible
      title={title ?? saleName}
      subtitle={subtitle ?? (title && saleName)}
      cornerRadius={0}
      titleAlign="left"
      onClose={close}
      onRequestClose={close}
      showBackButton={!isMain && !refusal}
      onBackPress={() => navigateInPlace(viewBefore(view), 'back')}
      headerRightComponent={
        isMain &&
        !refusal && (
          <Button
            compact
            variant="text"
            label="Split amount"
            disabled={isPartlyPaid && 'A part of this sale is paid already. It cannot be split again.'}
            onPress={() => navigateInPlace({ name: 'split' })}
          />
        )
      }
    >
      {refusal && (
        <EmptyState iconName="alert-circle-outline" title={refusal.title} subtitle={refusal.message} />
      )}
      {closure && isPartlyPaid && <Notice tone="danger" text={closure.message} />}
      {/* Hidden, not unmounted: a mobile payment that is under way may still bring money, which must be recorded. */}
      <Animated.View
        key={view.name}
        style={[styles.view, from !== 0 && slideIn(from, SLIDE_MS), refusal && styles.hidden]}
      >
        <PickerBody {...{ view, sale, amount, navigateInPlace, onClose }} />
      </Animated.View>
    </CenteredModalSheet>
  )
}

const styles = StyleSheet.create({ view: { flex: 1 }, hidden: { display: 'none' } })
