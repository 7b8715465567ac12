/*
 * Holds the saved printers for a settings screen and carries out tests, renames and deletions on
 * them. A load shows the stored list first and then starts a connection check, whose result
 * replaces that list. Tests and renames write through the service and load again, while a deletion
 * only drops the row from the list in memory.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { confirm } from '@/components/ui/confirm'
import { type SavedPrinter, ThermalPrinterService } from '@/services/domain/printing'
import { showAlert } from '@/services/platform/device/alert'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { messageOf } from '@/utils/errors'

export type PrinterList = ReturnType<typeof usePrinterList>

/**
 * Each kind of connection has its own address: Bluetooth needs only that, the network also a port.
 */
const printTestPage = (printer: SavedPrinter) =>
  printer.connectionType === 'Bluetooth'
    ? ThermalPrinterService.testBluetoothConnection(printer.bluetoothAddress, printer.name)
    : ThermalPrinterService.testNetworkConnection(printer.ipAddress, printer.port, printer.name)

/** The saved printers, null until they are read, and what can be done with one. */
export function usePrinterList() {
  const [printers, setPrinters] = useState<SavedPrinter[] | null>(null)
  const [isChecking, setChecking] = useState(true)

  // Failure keeps the list that is already shown. The flag starts as true and is only ever
  // cleared, so it marks the first check and not the later ones.
  const checkConnections = (inBackground: boolean) =>
    ThermalPrinterService.refreshPrinterConnectionStatus({ inBackground })
      .then(setPrinters, () => showAlert('Error', 'Failed to load printer settings'))
      .finally(() => setChecking(false))

  /** Ends once the stored list is shown. Its check follows: a silent Bluetooth printer holds that up for 13 s. */
  const loadPrinters = ({ inBackground = true } = {}) =>
    ThermalPrinterService.getSavedPrinters().then((stored) => {
      setPrinters(stored)
      // Not awaited, so callers go on as soon as the stored list is set.
      void checkConnections(inBackground)
    })

  // Only the load on opening runs its check in the foreground; the default for later loads is the
  // background.
  const onShown = useEffectEvent(() => loadPrinters({ inBackground: false }))
  useEffect(() => void onShown(), [])

  async function handleTestPrinter(printer: SavedPrinter) {
    const { id, name } = printer
    try {
      await printTestPage(printer)
      await ThermalPrinterService.updatePrinterStatus(id, true)
      showAlert('Test Successful', `Successfully connected to ${name}. A test receipt has been printed.`)
    } catch (error) {
      // The outcome is stored either way before the reload below, which would otherwise show the
      // old status.
      await ThermalPrinterService.updatePrinterStatus(id, false)
      showAlert('Connection Failed', `Failed to connect to ${name}. ${messageOf(error, 'Unknown error')}`)
    }
    await loadPrinters()
  }

  async function handleRenamePrinter(id: string, typed: string) {
    const name = typed.trim()
    // Checked after trimming: '  Bar ' is saved as 'Bar', and a name of spaces alone never reaches
    // the service.
    if (!name) return showAlert('Invalid Name', 'Printer name cannot be empty.')
    try {
      await ThermalPrinterService.renamePrinter(id, name)
      await loadPrinters()
      showAlert('Updated', 'Printer name has been updated.')
    } catch (error) {
      showAlert('Error', `Failed to rename printer. ${messageOf(error)}`)
    }
  }

  async function handleDeletePrinter({ id, name }: SavedPrinter) {
    const { profiles } = usePrinterProfilesStore.getState()
    const served = profiles.filter((profile) => profile.assignedPrinterId === id)
    const names = served.map((profile) => profile.name).join(', ')
    // With no profile assigned, names is '' and so is loss, which leaves the question without a
    // warning. With Kitchen and Bar assigned, it ends in 'Kitchen, Bar.'
    const loss = names && `\n\nThese print nothing until they have another printer: ${names}.`
    const isSure = await confirm({
      title: 'Delete Printer',
      message: `Are you sure you want to remove ${name}?${loss}`,
      confirmText: 'Delete',
      isDestructive: true,
    })
    if (!isSure) return
    try {
      await ThermalPrinterService.removePrinter(id)
    } catch {
      return showAlert('Error', 'Failed to delete printer')
    }
    // Works on the list as it is now, since a check may have replaced it while the question was
    // open. A list not yet read stays null.
    setPrinters((shown) => shown && shown.filter((printer) => printer.id !== id))
  }

  return { printers, isChecking, loadPrinters, handleTestPrinter, handleRenamePrinter, handleDeletePrinter }
}
