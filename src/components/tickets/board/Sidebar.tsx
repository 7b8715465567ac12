import { View } from 'react-native'

import { CheckRow } from '@/components/ui/form/CheckRow'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Page } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { MENU_WIDTH, SideDrawer } from '@/components/ui/screen/SideDrawer'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useTeamMembers } from '@/hooks/queries/useTeam'
import { usePalette } from '@/hooks/theme/usePalette'
import { useCanEditTickets } from '@/store/useTeamStore'

import { teamMemberDisplayName } from './texts'
import type { BoardFilters } from './useTicketBoard'

const TITLE = 'Tickets Menu'
const PERIODS = [
  ['today', 'Today'],
  ['yesterday', 'Yesterday'],
  ['weekly', 'Weekly'],
  ['monthly', 'Monthly'],
] as const

interface SidebarProps {
  filters: BoardFilters
  onFilter: (changes: Partial<BoardFilters>) => void
  isPinned: boolean
  onPin: (isPinned: boolean) => void
  onHandOver: () => void
  /** Of the overlay; the docked sidebar stays. */
  onClose: () => void
}

export function Sidebar({ isDocked, ...props }: SidebarProps & { isDocked?: boolean }) {
  const { borderColor } = usePalette()
  return isDocked ? (
    <View style={{ width: MENU_WIDTH, borderRightWidth: 1, borderColor }}>
      <ScreenHeader title={TITLE} />
      <SidebarContent {...props} />
    </View>
  ) : (
    <SideDrawer isMenu title={TITLE} onClose={props.onClose}>
      <SidebarContent {...props} />
    </SideDrawer>
  )
}

function SidebarContent({ filters, onFilter, isPinned, onPin, onHandOver, onClose }: SidebarProps) {
  const isTablet = useIsTablet()
  const canEdit = useCanEditTickets()
  const members = useTeamMembers().data?.filter((member) => member.is_active) ?? []

  const choice = <Name extends keyof BoardFilters>(name: Name, value: BoardFilters[Name], title: string) => (
    <CheckRow
      key={String(value)}
      role="radio"
      title={title}
      isChecked={filters[name] === value}
      isSelected={filters[name] === value}
      onPress={() => {
        onFilter({ [name]: value })
        onClose()
      }}
    />
  )

  function handOver() {
    onClose()
    onHandOver()
  }

  function pin(isWanted: boolean) {
    onPin(isWanted)
    if (!isWanted) onClose()
  }

  return (
    <Page>
      {canEdit && (
        <Section rows title="ACTIONS">
          <SettingRow icon="swap-horizontal" title="Shift Hand Over" onPress={handOver} />
        </Section>
      )}
      <Section rows title="FILTERS">
        {PERIODS.map(([period, title]) => choice('ticketPeriod', period, title))}
      </Section>
      <Section rows title="TEAM MEMBERS">
        {choice('teamMemberFilterId', null, 'All team members')}
        {members.map((member) => choice('teamMemberFilterId', member.id, teamMemberDisplayName(member)))}
      </Section>
      <Section rows={isTablet} title="DISPLAY">
        {isTablet && <SwitchRow title="Keep sidebar open" value={isPinned} onChange={pin} />}
      </Section>
    </Page>
  )
}
