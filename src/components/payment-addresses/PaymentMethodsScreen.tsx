import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useIsOnline } from '@/hooks/useIsOnline'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'

import { AmountDue } from '@/components/payments/AmountDue'
import { OfflineBanner } from '@/components/payments/OfflineBanner'
import { openPaymentRoute, paymentRoute, type PaymentRouteProps } from '@/components/payments/paymentRoute'
import { quickAmounts } from './parts/quick-amounts'
import { RouteSheet } from './parts/RouteSheet'

const MOST_PER_CARD = 10_000_000

/** How is this sale paid? */
export const PaymentMethodsScreen = paymentRoute(PaymentMethods)

function PaymentMethods({ sale }: PaymentRouteProps) {
  const formatMoney = useCurrencyFormatter()
  const isOnline = useIsOnline()
  const { cash, mobileMoney, tapToPay } = usePaymentPreferencesStore((state) => state.preferences)
  const goToCashWithAmount = (amountTendered?: number) =>
    openPaymentRoute('cash', { ...sale, amountTendered })
  const getMaximumPerCardText = () => `${formatMoney(MOST_PER_CARD)} maximum per card`

  return (
    <RouteSheet title="Payment">
      <Column gap="xs">
        <AmountDue amount={sale.amount} size="amountFontSizeLarge" />
        <Label tone="muted" center>
          Connect a reader to swipe, insert or tap
        </Label>
      </Column>
      <Row wrap gap="sm" style={{ justifyContent: 'center' }}>
        {[...quickAmounts(sale.amount), undefined].map((tendered) => (
          <Button
            key={tendered ?? 'custom'}
            compact
            variant="secondary"
            label={tendered === undefined ? 'Custom' : formatMoney(tendered)}
            onPress={() => goToCashWithAmount(tendered)}
          />
        ))}
      </Row>
      {sale.amount > MOST_PER_CARD && <Notice tone="danger" text={getMaximumPerCardText()} />}
      {!isOnline && <OfflineBanner message="You are offline. Only cash payments are available." />}
      <Section rows>
        {cash.enabled && <SettingRow title="Cash" onPress={() => goToCashWithAmount()} />}
        <SettingRow title="More" onPress={() => openPaymentRoute('more-payment-methods', sale)} />
        {mobileMoney.enabled && <SettingRow disabled title="Mobile Money" subtitle="Coming soon" />}
        {tapToPay.enabled && <SettingRow disabled title="Tap To Pay" subtitle="Coming soon" />}
      </Section>
    </RouteSheet>
  )
}
