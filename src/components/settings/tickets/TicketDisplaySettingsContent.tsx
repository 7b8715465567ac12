import { SettingSwitch } from '@/components/settings/panels/SettingSwitch'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

import { DepartmentFilters } from './DepartmentFilters'
import { PrintOverrides } from './PrintOverrides'

/** The overrides are the location's; all else is this register's own. */
export function TicketDisplaySettingsContent({ title = 'Ticket display' }: { title?: string }) {
  const settings = useTicketDisplaySettingsStore()
  return (
    <>
      <Column gap="sm">
        <Section
          title={title}
          description="Configure how tickets are displayed and printed in the point of sale."
          rows
        >
          <SettingSwitch
            title="Print tickets on save"
            subtitle="Print new saved tickets and newly added items on ticket updates by default."
            value={settings.printTicketsOnSave}
            onChange={settings.setPrintTicketsOnSave}
          />
          <SettingSwitch
            title="Auto-print received tickets"
            subtitle="Print normal tickets received from another POS device to the kitchen ticket printer."
            value={settings.autoPrintReceivedTickets}
            onChange={settings.setAutoPrintReceivedTickets}
          />
        </Section>
        <Label kind="caption" tone="muted">
          If one register auto-prints received tickets, switch both off at all others, except those that print
          for other departments: each dish is printed twice otherwise.
        </Label>
      </Column>
      <PrintOverrides />
      <Section
        title="Department filters"
        description="Only items from selected departments will be shown in ticket details."
      >
        <DepartmentFilters />
      </Section>
    </>
  )
}
