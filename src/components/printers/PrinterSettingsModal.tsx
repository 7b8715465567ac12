import { useState } from 'react'

import { Chips } from '@/components/ui/Chips'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { handleBack } from '@/services/domain/app-functions'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'

import { ConnectPrinterModal } from './ConnectPrinterModal'
import { AutoReconnectTab } from './settings/AutoReconnectTab'
import { PrintersTab } from './settings/PrintersTab'
import { ProfilesTab } from './settings/ProfilesTab'
import { useAutoReconnect } from './settings/useAutoReconnect'
import { usePrinterList } from './settings/usePrinterList'

const TITLE = 'Thermal Printers'

/** Over the whole window, wherever its host draws it. */
export function PrinterSettingsModal({ isVisible, onClose }: { isVisible: boolean; onClose: () => void }) {
  if (!isVisible) return null
  return (
    <ModalLayer label={TITLE} transparent={false} onRequestClose={onClose}>
      <PrinterSettings onClose={onClose} />
    </ModalLayer>
  )
}

export const PrinterSettingsScreen = () => <PrinterSettings onClose={handleBack} />

function PrinterSettings({ onClose }: { onClose: () => void }) {
  const list = usePrinterList()
  const autoReconnect = useAutoReconnect(list.loadPrinters)
  const profileCount = usePrinterProfilesStore((state) => state.profiles.length)
  const [tab, setTab] = useState<'printers' | 'auto-reconnect' | 'profiles'>('printers')
  const [printerSearch, setPrinterSearch] = useState('')
  const [profileSearch, setProfileSearch] = useState('')
  const [isAdding, setAdding] = useState(false)
  const addPrinter = () => setAdding(true)

  return (
    <Screen title={TITLE} onBack={onClose}>
      <Page>
        <Section
          title="Thermal Printer"
          description="Connect your Romeson ZJ80UB or other ESC/POS compatible thermal printers to print receipts, order tickets, and labels directly from the app."
        >
          <Chips
            value={tab}
            onChange={setTab}
            choices={[
              { value: 'printers', label: `Printers (${list.printers?.length ?? 0})` },
              {
                value: 'auto-reconnect',
                label: `Auto-Reconnect${autoReconnect.settings?.enabled ? ' ●' : ''}`,
              },
              { value: 'profiles', label: `Profiles (${profileCount})` },
            ]}
          />
        </Section>
        {tab === 'printers' && (
          <PrintersTab list={list} search={printerSearch} onSearch={setPrinterSearch} onAdd={addPrinter} />
        )}
        {tab === 'auto-reconnect' && <AutoReconnectTab {...autoReconnect} />}
        {tab === 'profiles' && (
          <ProfilesTab
            printers={list.printers ?? []}
            search={profileSearch}
            onSearch={setProfileSearch}
            onConnectNew={addPrinter}
          />
        )}
      </Page>
      <ConnectPrinterModal
        isVisible={isAdding}
        onClose={() => setAdding(false)}
        onPrinterConnected={() => void list.loadPrinters()}
      />
    </Screen>
  )
}
