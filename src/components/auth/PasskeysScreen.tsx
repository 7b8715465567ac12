/*
 * Shows the passkey section on a page of its own, under a title bar with a back action.
 */
import { Page, Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'

import { PasskeysSection } from './PasskeysSection'

export function PasskeysScreen() {
  return (
    <Screen title="Passkeys" onBack={handleBack}>
      <Page>
        <PasskeysSection />
      </Page>
    </Screen>
  )
}
