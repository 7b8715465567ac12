import { Page, Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'

import { SecuritySettings } from './panels/SecuritySettings'

export function SecurityScreen() {
  return (
    <Screen title="Security" onBack={handleBack}>
      <Page>
        <SecuritySettings />
      </Page>
    </Screen>
  )
}
