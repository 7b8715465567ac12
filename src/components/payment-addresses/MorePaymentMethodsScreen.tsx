import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import {
  defaultPaymentPreferences,
  type PaymentMethodId,
  paymentProviders,
} from '@/constants/payment-methods'
import { useIsOnline } from '@/hooks/useIsOnline'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'

import { AmountDue } from '@/components/payments/AmountDue'
import { OfflineBanner } from '@/components/payments/OfflineBanner'
import { openPaymentRoute, paymentRoute, type PaymentRouteProps } from '@/components/payments/paymentRoute'
import { RouteSheet } from './parts/RouteSheet'

interface MoreRow {
  title: string
  subtitle?: string
  /** It is shown while any of them is switched on. */
  ids: PaymentMethodId[]
  /** For a row that leads to its providers. Without one, the row's title is recorded as the payment type. */
  paymentCategory?: string
}

const ROWS: MoreRow[] = [
  { title: 'Lipa Namba / Till Number', ids: paymentProviders.lipaNamba, paymentCategory: 'Lipa Namba' },
  { title: 'Record Card Payments', ids: paymentProviders.card, paymentCategory: 'Card Payments' },
  { title: 'Cheque', ids: ['cheque'] },
  { title: 'Other Gift Card or Certificate', ids: ['otherGiftCard'] },
  { title: 'Other Payment Types', ids: ['otherPaymentTypes'] },
  { title: 'Complimentary', subtitle: '100% discount service', ids: ['complimentary'] },
  { title: 'Delivery Service', ids: paymentProviders.deliveryService, paymentCategory: 'Delivery Service' },
]

/** The ways of paying that are recorded by hand. */
export const MorePaymentMethodsScreen = paymentRoute(MorePaymentMethods)

function MorePaymentMethods({ sale }: PaymentRouteProps) {
  const isOnline = useIsOnline()
  const preferences = usePaymentPreferencesStore((state) => state.preferences)
  const isOffered = (id: PaymentMethodId) => preferences[id].enabled
  const offered = ROWS.filter(({ ids }) => ids.some(isOffered))

  function choose({ title, ids, paymentCategory }: MoreRow) {
    if (!paymentCategory) return openPaymentRoute('finalize-payment', { ...sale, paymentType: title })
    const providers = ids.filter(isOffered).map((id) => defaultPaymentPreferences[id].name)
    openPaymentRoute('payment-provider-selection', { ...sale, paymentCategory, providers })
  }

  return (
    <RouteSheet title="More payment methods">
      <AmountDue amount={sale.amount} />
      {!isOnline && <OfflineBanner message="You are offline. Some payment methods may not be available." />}
      {offered.length > 0 && (
        <Section rows>
          {offered.map((row) => (
            <SettingRow
              key={row.title}
              title={row.title}
              subtitle={row.subtitle}
              onPress={() => choose(row)}
            />
          ))}
        </Section>
      )}
    </RouteSheet>
  )
}
