import { Page, Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'

import { PosPolicySettingsContent } from './PosPolicySettingsContent'

export function PosPolicySettingsScreen() {
  return (
    <Screen title="POS policy" onBack={handleBack}>
      <Page>
        <PosPolicySettingsContent />
      </Page>
    </Screen>
  )
}
