import { useNavigation } from 'expo-router'
import { useState } from 'react'

import { AboveKeyboard } from '@/components/ui/AboveKeyboard'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { useBackAction } from '@/hooks/useBackAction'
import { handleBack } from '@/services/domain/app-functions'

import { AddPrinterForm } from './connect/AddPrinterForm'
import { BluetoothExplorer } from './connect/BluetoothExplorer'
import { useBluetoothScan } from './connect/useBluetoothScan'
import { useNewPrinter } from './connect/useNewPrinter'

interface Exits {
  onClose: () => void
  /** After a Bluetooth printer is saved, and after every test print that came out. */
  onPrinterConnected?: () => void
}

export function ConnectPrinterModal({ isVisible, ...exits }: Exits & { isVisible: boolean }) {
  return isVisible ? <ConnectPrinter isLayer {...exits} /> : null
}

export function ConnectPrinterScreen() {
  const navigation = useNavigation()
  // A test print may end after the user has left.
  const leave = () => navigation.isFocused() && handleBack()
  return <ConnectPrinter onClose={handleBack} onPrinterConnected={leave} />
}

function ConnectPrinter({ isLayer, onClose, onPrinterConnected }: Exits & { isLayer?: boolean }) {
  const scan = useBluetoothScan()
  const printer = useNewPrinter(scan.ensureScanStopped, onPrinterConnected)
  const [isExploring, setExploring] = useState(false)
  const closeExplorer = () => setExploring(false)
  useBackAction(closeExplorer, isExploring && !isLayer)

  const view = isExploring ? (
    <BluetoothExplorer scan={scan} printer={printer} onBack={closeExplorer} />
  ) : (
    <AddPrinterForm
      bluetooth={scan.bluetooth}
      printer={printer}
      onScan={() => setExploring(true)}
      onBack={onClose}
    />
  )
  return isLayer ? (
    <ModalLayer
      label="Add Printer"
      transparent={false}
      onRequestClose={isExploring ? closeExplorer : onClose}
    >
      {view}
    </ModalLayer>
  ) : (
    <AboveKeyboard>{view}</AboveKeyboard>
  )
}
