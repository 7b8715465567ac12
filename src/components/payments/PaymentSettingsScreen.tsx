import { SwitchRow } from '@/components/ui/form/SwitchRow'
import type { GlyphName } from '@/components/ui/glyph'
import { Label } from '@/components/ui/Label'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { type PaymentMethodId, paymentProviders } from '@/constants/payment-methods'
import { handleBack } from '@/services/domain/app-functions'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'

const SECTIONS: Record<string, PaymentMethodId[]> = {
  'MAIN PAYMENT TYPES': ['cash', 'giftCard', 'invoice'],
  'MORE PAYMENT TYPES': ['cheque', 'otherGiftCard', 'otherPaymentTypes', 'complimentary'],
  'LIPA NAMBA PROVIDERS': paymentProviders.lipaNamba,
  'CARD PAYMENT PROVIDERS': paymentProviders.card,
  'DELIVERY SERVICE PROVIDERS': paymentProviders.deliveryService,
}

/** Which ways of paying this register offers. A switch takes effect at once. */
export function PaymentSettingsScreen() {
  const preferences = usePaymentPreferencesStore((state) => state.preferences)
  const disabled = (Object.keys(preferences) as PaymentMethodId[]).filter((id) => !preferences[id].enabled)
  const rowsOf = (ids: PaymentMethodId[]) => ids.map((id) => <PaymentMethodItem key={id} id={id} />)

  return (
    <Screen title="Payment types" onBack={handleBack}>
      <Page>
        <Label kind="caption" tone="muted">
          Payment types apply only to this device.
        </Label>
        {Object.entries(SECTIONS).map(([title, ids]) => (
          <Section key={title} title={title} rows>
            {rowsOf(ids)}
          </Section>
        ))}
        <Section title="DISABLED PAYMENT TYPES" rows={disabled.length > 0}>
          {disabled.length > 0 ? rowsOf(disabled) : <Label tone="muted">None disabled</Label>}
        </Section>
      </Page>
    </Screen>
  )
}

function PaymentMethodItem({ id }: { id: PaymentMethodId }) {
  const method = usePaymentPreferencesStore((state) => state.preferences[id])
  const toggle = usePaymentPreferencesStore((state) => state.togglePaymentMethod)
  return (
    <SwitchRow
      icon={method.icon as GlyphName}
      title={method.name}
      subtitle={method.description}
      note={
        <>
          {method.comingSoon && (
            <Label kind="caption" tone="primary">
              Coming soon
            </Label>
          )}
          {method.requiresInternet && (
            <Label kind="caption" tone="muted">
              Requires internet connection
            </Label>
          )}
        </>
      }
      value={method.enabled}
      onChange={() => toggle(id)}
    />
  )
}
