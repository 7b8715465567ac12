import { Label } from '@/components/ui/Label'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { defaultPaymentPreferences, paymentProviders } from '@/constants/payment-methods'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useIsOnline } from '@/hooks/useIsOnline'
import { handleBack } from '@/services/domain/app-functions'

import { BackToSale } from '@/components/payments/BackToSale'
import { OfflineBanner } from '@/components/payments/OfflineBanner'
import { openPaymentRoute, paymentRoute, type PaymentRouteProps } from '@/components/payments/paymentRoute'
import { ProviderTile } from './parts/ProviderTile'

const { lipaNamba, card, deliveryService } = paymentProviders
const findProviderId = (name: string) =>
  [...lipaNamba, ...card, ...deliveryService].find((id) => defaultPaymentPreferences[id].name === name)

/** The tills, banks or delivery services of one category. */
export const PaymentProviderSelectionScreen = paymentRoute(PaymentProviderSelection)

function PaymentProviderSelection({ sale, paymentCategory, providers = [] }: PaymentRouteProps) {
  const formatMoney = useCurrencyFormatter()
  const isOnline = useIsOnline()
  if (!paymentCategory) return <BackToSale />

  function renderProvider(name: string) {
    const id = findProviderId(name)
    return (
      <SettingRow
        key={name}
        leading={<ProviderTile id={id} />}
        title={name}
        subtitle={id ? defaultPaymentPreferences[id].description : 'Payment Provider'}
        onPress={() => openPaymentRoute('finalize-payment', { ...sale, paymentType: name })}
      />
    )
  }

  return (
    <Screen title={paymentCategory} subtitle={formatMoney(sale.amount)} onBack={handleBack}>
      <Page>
        {paymentCategory === 'Lipa Namba' && !isOnline && (
          <OfflineBanner message="You are offline. This will be recorded and synced when online." />
        )}
        <Label tone="muted">{`Select your preferred ${paymentCategory.toLowerCase()} provider:`}</Label>
        {providers.length > 0 && <Section rows>{providers.map(renderProvider)}</Section>}
      </Page>
    </Screen>
  )
}
