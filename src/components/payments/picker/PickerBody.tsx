import { router } from 'expo-router'

import { Segments } from '@/components/ui/form/Segments'
import { Column } from '@/components/ui/layout'
import { kenyanProviderName } from '@/services/domain/payments/kenya/record-payment'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { CreditSaleModal } from '../CreditSaleModal'
import { CustomSplitModal } from '../CustomSplitModal'
import { FinalizePaymentModal } from '../FinalizePaymentModal'
import { navigateToCashPaymentSuccess, navigateToManualPaymentSuccess } from '../hand-over'
import { MobileMoneyModal } from '../MobileMoneyModal'
import { MorePaymentMethodsModal } from '../MorePaymentMethodsModal'
import { paymentTrace } from '../payment-flow'
import type { PaymentRow } from '../payment-rows'
import { PaymentProviderSelectionModal } from '../PaymentProviderSelectionModal'
import type { Sale } from '../sale-of'
import { SplitAmountModal } from '../SplitAmountModal'
import { usePayOnce } from '../usePayOnce'
import { MainList } from './MainList'
import { MAIN_LIST, type PickerView } from './views'

interface PickerBodyProps {
  view: PickerView
  /** The whole sale. */
  sale: Sale
  /** What is paid now: with a split, a part. */
  amount: number
  navigateInPlace: (view: PickerView, direction?: 'forward' | 'back') => void
  onClose?: () => void
}

/** One view of the picker, and what becomes of a choice made in it. */
export function PickerBody({ view, sale, amount, navigateInPlace, onClose }: PickerBodyProps) {
  const startEqual = useSplitPaymentStore((split) => split.startEqual)
  const startByAmount = useSplitPaymentStore((split) => split.startByAmount)
  const { payOnce } = usePayOnce()
  const payment = { ...sale, amount }
  const sheetProps = { ...payment, contentOnly: true, onClose }

  const payCash = () => {
    paymentTrace('open_cash', { amount })
    navigateToCashPaymentSuccess({ router, ...payment })
  }
  const payByHand = (paymentType: string) =>
    payOnce(() => navigateToManualPaymentSuccess({ router, ...payment, paymentType }))

  function chooseRow({ title, opens }: PaymentRow) {
    if (opens) return open(opens)
    paymentTrace('open_finalize', { paymentType: title })
    payByHand(title)
  }
  function open(next: PickerView) {
    if (next.name === 'more') paymentTrace('open_more_payment_methods')
    if (next.name === 'provider') {
      const { paymentCategory, providers } = next
      paymentTrace('open_provider_selection', { paymentCategory, providersCount: providers.length })
    }
    navigateInPlace(next)
  }

  const splitEqual = (count: number) => {
    startEqual(sale.amount, count, sale)
    navigateInPlace(MAIN_LIST, 'back')
  }
  const splitByAmount = (firstAmount: number) => {
    startByAmount(sale.amount, firstAmount, sale)
    navigateInPlace(MAIN_LIST, 'back')
  }

  switch (view.name) {
    case 'main':
      return (
        <MainList lines={sale.cartItems} amount={amount} onCash={() => payOnce(payCash)} onRow={chooseRow} />
      )
    case 'split':
      return (
        <SplitAmountModal
          contentOnly
          amount={sale.amount}
          onSplitEqual={splitEqual}
          onSplitByAmount={splitByAmount}
          onOpenCustom={() => navigateInPlace({ name: 'customSplit' })}
        />
      )
    case 'customSplit':
      return <CustomSplitModal contentOnly amount={sale.amount} onConfirm={splitEqual} />
    case 'more':
      return (
        <MorePaymentMethodsModal
          {...sheetProps}
          onSelectRoute={(_route, { paymentType }) => payByHand(String(paymentType))}
        />
      )
    case 'provider':
      return (
        <PaymentProviderSelectionModal
          {...sheetProps}
          paymentCategory={view.paymentCategory}
          providers={view.providers}
          onSelect={(paymentType) => navigateInPlace({ ...view, name: 'finalize', paymentType })}
        />
      )
    case 'finalize':
      return (
        <FinalizePaymentModal
          {...sheetProps}
          paymentCategory={view.paymentCategory}
          paymentType={view.paymentType}
        />
      )
    case 'creditSale':
      // It records the whole sale, never a part of a split.
      return <CreditSaleModal {...sheetProps} amount={sale.amount} />
    case 'mobileMoney':
      return (
        <>
          {view.providers.length > 1 && (
            <Column padding="lg">
              <Segments
                choices={view.providers.map((value) => ({ value, label: kenyanProviderName(value) }))}
                value={view.provider}
                onChange={(provider) => navigateInPlace({ ...view, provider })}
              />
            </Column>
          )}
          <MobileMoneyModal {...sheetProps} provider={view.provider} />
        </>
      )
  }
}
