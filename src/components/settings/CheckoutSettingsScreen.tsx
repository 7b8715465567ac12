import { Page, Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'

import { CheckoutSettings } from './panels/CheckoutSettings'

export function CheckoutSettingsScreen() {
  return (
    <Screen title="Checkout" onBack={handleBack}>
      <Page>
        <CheckoutSettings />
      </Page>
    </Screen>
  )
}
