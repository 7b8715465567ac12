import { Page, Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'

import { TicketDisplaySettingsContent } from './tickets/TicketDisplaySettingsContent'

export function TicketDisplaySettingsScreen() {
  return (
    <Screen title="Tickets" onBack={handleBack}>
      <Page>
        <TicketDisplaySettingsContent />
      </Page>
    </Screen>
  )
}
