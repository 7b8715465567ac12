import { router } from 'expo-router'

import { leaveForm } from '@/components/ui/form/OpenForm'
import { SearchBox } from '@/components/ui/list/SearchBox'
import { MasterDetail } from '@/components/ui/screen/MasterDetail'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { handleBack } from '@/services/domain/app-functions'

import { AccountRows } from './hub/AccountRows'
import { type Area, listAreas } from './hub/areas'
import { PANELS } from './hub/panels'
import { useHub } from './hub/useHub'

/** The areas of the settings. A tablet shows the chosen one beside them, a phone opens its route. */
export function SettingsScreen() {
  const isTablet = useIsTablet()
  const { isRestricted, search, setSearch, selectedId, select } = useHub()
  const areas = listAreas(isRestricted, search)
  const Panel = PANELS[selectedId]

  function handleSettingPress({ id, route }: Area) {
    if (!isTablet) router.push(route)
    else if (id !== selectedId) void leaveForm(() => select(id))
  }

  const list = (
    <>
      <ScreenHeader title="Settings" onBack={isTablet ? undefined : handleBack} />
      <Page>
        <SearchBox value={search} onChangeText={setSearch} />
        {areas.length > 0 && (
          <Section rows>
            {areas.map((area) => (
              <SettingItem
                key={area.id}
                title={area.title}
                isSelected={isTablet ? area.id === selectedId : undefined}
                onPress={() => handleSettingPress(area)}
              />
            ))}
          </Section>
        )}
        {!isTablet && <AccountRows isRestricted={isRestricted} />}
      </Page>
    </>
  )

  return (
    <Screen>{isTablet ? <MasterDetail masterWidth={320} master={list} detail={<Panel />} /> : list}</Screen>
  )
}

interface SettingItemProps {
  title: string
  /** Undefined for a row that opens another screen, which has a chevron. */
  isSelected?: boolean
  onPress: () => void
}

function SettingItem({ isSelected, ...row }: SettingItemProps) {
  return (
    <SettingRow
      {...row}
      tone={isSelected ? 'primary' : 'plain'}
      isSelected={isSelected}
      aria-selected={isSelected}
      trailing={isSelected === undefined ? undefined : false}
    />
  )
}
