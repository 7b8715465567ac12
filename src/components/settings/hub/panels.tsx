import type { ComponentType, ReactNode } from 'react'

import { PasskeysSection } from '@/components/auth/PasskeysSection'
import { PosPolicySettingsContent } from '@/components/locations/PosPolicySettingsContent'
import { AppUpdateSettingsContent } from '@/components/settings/AppUpdateSettingsContent'
import { AccountSettings } from '@/components/settings/panels/AccountSettings'
import { CheckoutSettings } from '@/components/settings/panels/CheckoutSettings'
import { HardwareSettings } from '@/components/settings/panels/hardware/HardwareSettings'
import { SecuritySettings } from '@/components/settings/panels/SecuritySettings'
import { TicketDisplaySettingsContent } from '@/components/settings/tickets/TicketDisplaySettingsContent'
import { Page } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'

import type { AreaId } from './areas'

function Panel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <>
      <ScreenHeader title={title} />
      <Page>{children}</Page>
    </>
  )
}

const CheckoutContent = () => (
  <Panel title="Checkout">
    <CheckoutSettings />
  </Panel>
)

const TicketsContent = () => (
  <Panel title="Tickets">
    <TicketDisplaySettingsContent />
  </Panel>
)

const HardwareContent = () => (
  <Panel title="Hardware">
    <HardwareSettings />
  </Panel>
)

const SecurityContent = () => (
  <Panel title="Security">
    <SecuritySettings />
  </Panel>
)

const PasskeysContent = () => (
  <Panel title="Passkeys">
    <PasskeysSection />
  </Panel>
)

const PosPolicyContent = () => (
  <Panel title="POS security & offline">
    <PosPolicySettingsContent />
  </Panel>
)

const AccountContent = () => (
  <Panel title="Account">
    <AccountSettings />
  </Panel>
)

const AppUpdateContent = () => (
  <Panel title="App update">
    <AppUpdateSettingsContent />
  </Panel>
)

/** What a tablet shows beside the list. */
export const PANELS: Record<AreaId, ComponentType> = {
  checkout: CheckoutContent,
  tickets: TicketsContent,
  hardware: HardwareContent,
  security: SecurityContent,
  passkeys: PasskeysContent,
  'pos-policy': PosPolicyContent,
  account: AccountContent,
  'app-update': AppUpdateContent,
}
