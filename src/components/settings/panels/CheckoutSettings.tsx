import { router } from 'expo-router'

import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useTaxes } from '@/hooks/queries/useTaxes'
import { useProfile } from '@/hooks/useProfile'
import { isRestaurantLike } from '@/services/domain/profile-service/business-profile'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'

import { SettingSwitch } from './SettingSwitch'

/** Null until the taxes are read: "Off" would be a guess. */
function describeTaxes({ data, isError }: ReturnType<typeof useTaxes>): string | null {
  if (!data) return isError ? 'Unavailable' : null
  return data.taxes.length > 0 ? `${data.taxes.length} Active` : 'Off'
}

export function CheckoutSettings() {
  const settings = useCheckoutSettingsStore()
  const taxes = useTaxes()
  const paymentTypeCount = usePaymentPreferencesStore((store) => store.getTotalEnabledCount())
  const { profile } = useProfile()
  const isRestaurant = isRestaurantLike(profile)

  return (
    <Column gap="sm">
      <Section title="General" rows>
        <SettingSwitch
          title="Sell out-of-stock items"
          subtitle="Allow checkout when tracked stock is zero or below requested quantity"
          value={settings.allowOutOfStockSales}
          onChange={settings.setAllowOutOfStockSales}
        />
        <SettingSwitch
          title="Owner checkout"
          subtitle="Allow the owner's team member to charge carts and complete tickets"
          value={settings.allowOwnerCheckout}
          onChange={settings.setAllowOwnerCheckout}
        />
        <SettingRow
          title="Sales taxes"
          value={describeTaxes(taxes)}
          onPress={() => router.push('/(auth)/(modals)/taxes')}
        />
        {isRestaurant && (
          <SettingRow
            title="Tables & Floors"
            value="Manage"
            onPress={() => router.push('/(auth)/(features)/table-management')}
          />
        )}
        <SettingRow
          title="Payment types"
          value={`${paymentTypeCount} Active`}
          onPress={() => router.push('/(auth)/(modals)/payment-settings')}
        />
      </Section>
      <Label kind="caption" tone="muted">
        {`${isRestaurant ? 'Sales taxes, tables and floors' : 'Sales taxes'} hold for this location. The other settings apply only to this device.`}
      </Label>
    </Column>
  )
}
