import { useState } from 'react'

import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsOnline } from '@/hooks/useIsOnline'
import { sanitizeParams } from '@/services/app/checkout/payment-success-params'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'
import type { PaymentContext } from '@/types/cart'

import { AmountDue } from './AmountDue'
import { FinalizePaymentModal } from './FinalizePaymentModal'
import { OfflineBanner } from './OfflineBanner'
import { PaymentSheet, type PaymentSheetProps } from './PaymentSheet'
import { saleOf } from './sale-of'

const FINALIZE_ROUTE = '/(auth)/(modals)/finalize-payment'

const METHODS = [
  { id: 'cheque', title: 'Cheque', icon: 'document-text-outline', type: 'Cheque' },
  { id: 'otherGiftCard', title: 'Gift Card', icon: 'gift-outline', type: 'Other Gift Card or Certificate' },
  { id: 'otherPaymentTypes', title: 'Other', icon: 'wallet-outline', type: 'Other Payment Types' },
] as const

interface MorePaymentMethodsModalProps extends PaymentContext, PaymentSheetProps {
  /** Without it, the finalize step takes the place of the list. */
  onSelectRoute?: (route: typeof FINALIZE_ROUTE, params: Record<string, unknown>) => void
}

/** The rarer ways of paying, all recorded by hand. */
export function MorePaymentMethodsModal({ onSelectRoute, ...props }: MorePaymentMethodsModalProps) {
  const sale = saleOf(props)
  const isOnline = useIsOnline()
  const preferences = usePaymentPreferencesStore((state) => state.preferences)
  const [chosen, setChosen] = useState<string | null>(null)
  if (chosen) return <FinalizePaymentModal {...props} paymentType={chosen} onBack={() => setChosen(null)} />

  const choose = (paymentType: string) =>
    onSelectRoute
      ? onSelectRoute(FINALIZE_ROUTE, sanitizeParams({ ...sale, returnTo: 'more', paymentType }))
      : setChosen(paymentType)
  const offered = METHODS.filter(({ id }) => preferences[id].enabled)

  return (
    <PaymentSheet {...props} title="More payment methods">
      <Page>
        <AmountDue amount={sale.amount} />
        {!isOnline && (
          <OfflineBanner message="You are offline. These manual payment methods will be recorded and synced when online." />
        )}
        {offered.length > 0 && (
          <Section rows>
            {offered.map(({ id, title, icon, type }) => (
              <SettingRow key={id} title={title} icon={icon} onPress={() => choose(type)} />
            ))}
          </Section>
        )}
      </Page>
    </PaymentSheet>
  )
}
