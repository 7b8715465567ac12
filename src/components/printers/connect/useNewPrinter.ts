/*
 * Holds the form state of a printer being added and carries out connecting, test printing and
 * saving. A Bluetooth device is paired, connected and saved in one go, and a later test just
 * prints. A network printer is tested first and saved once the print has resolved. Both paths
 * share the name field, so a ref tracks whether its text already belongs to a saved printer.
 */
import { useEffect, useRef, useState } from 'react'

import { usePress } from '@/components/ui/usePress'
import { showToast } from '@/services/domain/app-functions'
import { type SavedPrinter, ThermalPrinterService } from '@/services/domain/printing'
import type { DetectedDevice } from '@/services/domain/printing/bluetooth/devices'
import { showAlert } from '@/services/platform/device/alert'
import { messageOf } from '@/utils/errors'

import { findSavedPrinter, pairAndConnect, toPrinterRecord } from './connect-device'

export type NewPrinter = ReturnType<typeof useNewPrinter>

/** The printer that is being added. Connecting saves a Bluetooth one, a test print that comes out a network one. */
export function useNewPrinter(stopScan: () => Promise<void>, onPrinterConnected?: () => void) {
  const [name, setName] = useState('')
  const [mode, setMode] = useState<SavedPrinter['connectionType']>('Bluetooth')
  const [ipAddress, setIpAddress] = useState('')
  const [port, setPort] = useState('9100')
  const [selected, setSelected] = useState<DetectedDevice | null>(null)
  const [savedPrinters, setSavedPrinters] = useState<SavedPrinter[]>([])
  /** The name in the field belongs to a printer saved on this visit: the next one must not inherit it. */
  const isNameTaken = useRef(false)

  useEffect(() => void ThermalPrinterService.getSavedPrinters().then(setSavedPrinters), [])

  function typeName(typed: string) {
    isNameTaken.current = false
    setName(typed)
  }

  async function connect(device: DetectedDevice) {
    // The scan ends before pairing and connecting begin, so discovery does not compete with the
    // connection.
    await stopScan()
    const saved = findSavedPrinter(savedPrinters, device)
    // A saved printer counts as paired even if the scan does not report it as bonded, which spares
    // the user a second pairing.
    const connected = await pairAndConnect(device, Boolean(device.bonded || saved))
    if (!connected) return
    const typedName = isNameTaken.current ? '' : name.trim()
    // The typed name wins, then the saved one, then the device's own. After "Kitchen 58" was
    // saved, that text is still in the field but counts as taken, so a new device called "Printer
    // B" is saved as "Printer B". Typing anything frees the field again.
    const ownName = typedName || saved?.name || connected.name.trim() || 'Thermal Printer'
    await ThermalPrinterService.savePrinterConnection(toPrinterRecord(connected, ownName, new Date()))
    // Set after the save has succeeded: if saving throws, the typed name still counts at the next
    // try.
    isNameTaken.current = true
    setName(ownName)
    setSelected(connected)
    // Read again so that the device now counts as saved, both in the device list and at the next
    // connect.
    setSavedPrinters(await ThermalPrinterService.getSavedPrinters())
    onPrinterConnected?.()
    showToast(`${ownName} is now connected and saved.`)
  }

  const handleConnectToDevice = (device: DetectedDevice) =>
    connect(device).catch((error: unknown) => {
      console.error('[ConnectPrinter] Failed to connect:', error)
      showAlert('Error', `Failed to connect to ${device.name}. Please try again.`)
    })

  // The keypad for numbers has the comma beside the point.
  const network = { ipAddress: ipAddress.trim().replaceAll(',', '.'), port: port.replace(/[\s.,]/g, '') }
  // False means that a test can run. The same text disables the test button in the form and
  // answers a tap that comes another way.
  const whyNoTest =
    mode === 'Bluetooth'
      ? !selected && 'Please select and connect to a Bluetooth device first.'
      : !(network.ipAddress && network.port) && 'Please enter IP address and port for network printer.'

  // Relies on whyNoTest having been checked: in Bluetooth mode without a device it would fall into
  // the network branch.
  async function printTestPage() {
    const testName = name.trim() || 'Test Printer'
    if (mode === 'Bluetooth' && selected) {
      await ThermalPrinterService.testBluetoothConnection(selected.address, testName, selected.name)
    } else {
      await ThermalPrinterService.testNetworkConnection(network.ipAddress, network.port, testName)
      // Reached only if the test print did not throw, so an address that fails is not saved.
      await ThermalPrinterService.savePrinterConnection({
        ...network,
        name: testName,
        connectionType: 'Network',
        isConnected: true,
      })
      isNameTaken.current = true
    }
    onPrinterConnected?.()
  }

  const { press: handleTestConnection, isBusy: isTesting } = usePress(() => {
    if (whyNoTest) return showAlert('Error', whyNoTest)
    // Success and failure are both handled here, so a failed print ends in an alert and not in a
    // rejected promise.
    return printTestPage().then(
      () => showAlert('Test Successful', 'Test print completed successfully! Your printer is ready to use.'),
      (error: unknown) => {
        const detail = messageOf(error, 'Please check your settings and try again.')
        showAlert('Test Failed', `Unable to connect to the printer. ${detail}`)
      },
    )
  })

  return {
    fields: {
      name: { value: name, onChangeText: typeName },
      mode: { value: mode, onChange: setMode },
      ipAddress: { value: ipAddress, onChangeText: setIpAddress },
      port: { value: port, onChangeText: setPort },
    },
    selected,
    savedPrinters,
    whyNoTest,
    isTesting,
    handleTestConnection,
    handleConnectToDevice,
  }
}
