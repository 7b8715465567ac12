import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { Segments } from '@/components/ui/form/Segments'
import { Screen } from '@/components/ui/screen/Screen'
import { SPACE } from '@/constants/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { handleBack } from '@/services/domain/app-functions'

import { FloorPlanBoard } from './FloorPlanBoard'
import { ManageFloorsTables } from './ManageFloorsTables'

const TABS = [
  { value: 'board', label: 'Floor Plan' },
  { value: 'manage', label: 'Manage' },
] as const

export function TableFloorManagement({ onClose = handleBack }: { onClose?: () => void }) {
  const [tab, setTab] = useState<'board' | 'manage'>('board')
  const isTablet = useIsTablet()
  const tabs = (
    <View style={isTablet ? styles.inHeader : styles.belowHeader}>
      <Segments choices={TABS} value={tab} onChange={setTab} />
    </View>
  )

  return (
    <Screen title="Tables & Floors" onBack={onClose} actions={isTablet && tabs}>
      {!isTablet && tabs}
      {tab === 'board' ? <FloorPlanBoard onManage={() => setTab('manage')} /> : <ManageFloorsTables />}
    </Screen>
  )
}

const styles = StyleSheet.create({
  inHeader: { width: 260 },
  belowHeader: { paddingHorizontal: SPACE.lg, paddingTop: SPACE.md },
})
