import { router } from 'expo-router'
import { useState } from 'react'
import { ActivityIndicator } from 'react-native'

import { PrinterSettingsModal } from '@/components/printers/PrinterSettingsModal'
import { Waiting } from '@/components/ui/list/QueryView'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePress } from '@/components/ui/usePress'
import { testConnectivity, type ConnectivityReport } from '@/services/domain/connectivity-test'

import { ConnectivityReportSheet } from './ConnectivityReportSheet'
import { LOADING_DETAILS, useDeviceDetails } from './useDeviceDetails'

export function HardwareInfo() {
  const device = useDeviceDetails()
  const [open, setOpen] = useState<'report' | 'printers' | null>(null)
  const [report, setReport] = useState<ConnectivityReport>()
  const { press: runTest, isBusy: isTesting } = usePress(async () => {
    setReport(undefined)
    setOpen('report')
    setReport(await testConnectivity())
  })
  const close = () => setOpen(null)

  if (!device) return <Waiting text={LOADING_DETAILS} />
  return (
    <>
      <Page>
        <Section rows title="This device">
          <SettingRow
            icon="phone-portrait-outline"
            title={device.name}
            subtitle={device.model}
            onPress={() => router.navigate('/(auth)/(modals)/device-info')}
          />
          <SettingRow
            icon="card-outline"
            title="Dunox Readers"
            disabled={isTesting}
            trailing={isTesting ? <ActivityIndicator /> : undefined}
            onPress={runTest}
          />
          <SettingRow icon="print-outline" title="Printer Settings" onPress={() => setOpen('printers')} />
        </Section>
      </Page>
      {open === 'report' && <ConnectivityReportSheet report={report} onClose={close} />}
      <PrinterSettingsModal isVisible={open === 'printers'} onClose={close} />
    </>
  )
}
