import { router } from 'expo-router'
import { useState } from 'react'

import { Label } from '@/components/ui/Label'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsOnline } from '@/hooks/useIsOnline'
import { sanitizeParams } from '@/services/app/checkout/payment-success-params'
import { showAlert } from '@/services/platform/device/alert'
import type { PaymentContext } from '@/types/cart'

import { AmountDue } from './AmountDue'
import { FinalizePaymentModal } from './FinalizePaymentModal'
import { navigateToManualPaymentSuccess } from './hand-over'
import { OfflineBanner } from './OfflineBanner'
import { paymentTrace } from './payment-flow'
import { TANZANIA_PUSH_PROVIDERS } from './payment-rows'
import { PaymentSheet, type PaymentSheetProps } from './PaymentSheet'
import { describeProvider } from './picker/provider-descriptions'
import { saleOf } from './sale-of'
import { usePaymentSheet } from './usePaymentSheet'
import { usePayOnce } from './usePayOnce'

interface PaymentProviderSelectionModalProps extends PaymentContext, PaymentSheetProps {
  /** Called with a provider that asks the customer's phone. Without it, the finalize step replaces the list. */
  onSelect?: (provider: string, params: Record<string, unknown>) => void
}

/** The tills, networks, banks or delivery services of one category. */
export function PaymentProviderSelectionModal({ onSelect, ...props }: PaymentProviderSelectionModalProps) {
  const { paymentCategory } = props
  const [chosen, setChosen] = useState<string | null>(null)
  if (chosen) return <FinalizePaymentModal {...props} paymentType={chosen} onBack={() => setChosen(null)} />

  const openPhoneStep = (paymentType: string) => {
    const params = { ...saleOf(props), paymentCategory, paymentType, returnTo: 'providerSelection' }
    if (onSelect) onSelect(paymentType, sanitizeParams(params))
    else setChosen(paymentType)
  }
  return (
    <PaymentSheet {...props} title={paymentCategory || 'Providers'}>
      <ProviderList {...props} onPhone={openPhoneStep} />
    </PaymentSheet>
  )
}

interface ProviderListProps extends PaymentContext, Pick<PaymentSheetProps, 'onClose'> {
  onPhone: (provider: string) => void
}

function ProviderList({ paymentCategory, providers = [], onClose, onPhone, ...context }: ProviderListProps) {
  const sale = saleOf(context)
  const isOnline = useIsOnline()
  const { payOnce } = usePayOnce()
  usePaymentSheet({
    name: 'PaymentProviderSelectionModal',
    onClose,
    opened: ['open_provider_selection_modal', { paymentCategory, providers: providers.length }],
    closed: 'close_provider_selection_modal',
  })

  const isMobileMoney = paymentCategory === 'Mobile Money'
  const asksPhone = (provider: string) => isMobileMoney && TANZANIA_PUSH_PROVIDERS.includes(provider)

  function handleProviderSelect(provider: string) {
    paymentTrace('select_provider', { provider })
    if (!asksPhone(provider)) {
      return payOnce(() => {
        navigateToManualPaymentSuccess({ router, ...sale, paymentType: provider, paymentMethod: provider })
        // Never a step back: that would leave the success screen before it has recorded the sale.
        onClose?.()
      })
    }
    if (isOnline) return onPhone(provider)
    showAlert(
      'No Internet Connection',
      'Mobile money push requires an internet connection. Use cash, Lipa Namba, card, or delivery while offline.',
    )
  }

  const renderProviderItem = (provider: string) => {
    const isOff = asksPhone(provider) && !isOnline
    return (
      <SettingRow
        key={provider}
        title={provider}
        subtitle={isOff ? 'Requires internet connection' : describeProvider(provider)}
        tone={isOff ? 'muted' : 'plain'}
        trailing={isOff ? false : undefined}
        onPress={() => handleProviderSelect(provider)}
      />
    )
  }

  return (
    <Page>
      <AmountDue amount={sale.amount} />
      {!isOnline && (
        <OfflineBanner
          message={
            isMobileMoney
              ? 'You are offline. Mobile money push is unavailable.'
              : 'You are offline. This payment will be recorded and synced when online.'
          }
        />
      )}
      {providers.length > 0 ? (
        <Section rows>{providers.map(renderProviderItem)}</Section>
      ) : (
        <Label tone="muted" center>
          No payment options are enabled for this category.
        </Label>
      )}
    </Page>
  )
}
