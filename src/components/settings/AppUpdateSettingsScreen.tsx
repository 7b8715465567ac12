import { Page, Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'

import { AppUpdateSettingsContent } from './AppUpdateSettingsContent'

export const AppUpdateSettingsScreen = () => (
  <Screen title="App update" onBack={handleBack}>
    <Page>
      <AppUpdateSettingsContent />
    </Page>
  </Screen>
)
