/*
 * Takes a detected device through pairing and connecting, and turns the result into the record
 * that gets saved. Failures reported by the Bluetooth service are told to the user here and come
 * back as null, while thrown errors pass on to the caller.
 */
import type { SavedPrinter } from '@/services/domain/printing'
import { BluetoothDeviceService } from '@/services/domain/printing/bluetooth'
import type { DetectedDevice } from '@/services/domain/printing/bluetooth/devices'
import type { PrinterInput } from '@/services/domain/printing/types'
import { showAlert } from '@/services/platform/device/alert'

/**
 * Matches by address and not by name, since names can be edited. Network printers are ruled out
 * first.
 */
export const findSavedPrinter = (printers: SavedPrinter[], { address }: DetectedDevice) =>
  printers.find((printer) => printer.connectionType === 'Bluetooth' && printer.bluetoothAddress === address)

/** The connected device; null once an alert has told why there is none. */
export async function pairAndConnect(
  device: DetectedDevice,
  isPaired: boolean,
): Promise<DetectedDevice | null> {
  // Null means that pairing was skipped, not that it failed, so the check below lets it pass.
  const pairing = isPaired ? null : await BluetoothDeviceService.pairDevice(device.address)
  if (pairing && !pairing.success) {
    showAlert(
      'Pairing Required',
      `${pairing.error || 'Unable to start pairing.'}\n\nIf the PIN prompt appears, complete it in Android Bluetooth. Do not tap Connect repeatedly while a pairing request is pending.`,
    )
    return null
  }
  // Runs for paired devices too: being paired does not mean that a connection is open.
  const connection = await BluetoothDeviceService.ensureConnected(device.address)
  if (!connection.success) {
    showAlert(
      'Connection Failed',
      `Failed to connect to ${device.name}.\n\n${connection.error || 'Unknown error'}\n\nFor Gprinter models, confirm it is paired in Android Bluetooth settings first, use the printer PIN if prompted, and disconnect it from other devices.`,
    )
    return null
  }
  // Later spreads win: details from pairing replace those from the scan, and bonded is set last so
  // that neither can undo it. Without pairing, the device is returned as it came.
  return pairing ? { ...device, ...pairing.device, bonded: true } : device
}

/**
 * Call it after a successful connection, as the record says isConnected without checking. The name
 * is a separate argument because the user's choice may differ from deviceName.
 */
export function toPrinterRecord(device: DetectedDevice, name: string, now: Date): PrinterInput {
  const { rssi, isConnectable, services, detectionScore, detectionReasons } = device
  return {
    name,
    connectionType: 'Bluetooth',
    bluetoothAddress: device.address,
    deviceName: device.name,
    transportType: device.type,
    rssi,
    isConnectable,
    services,
    detectionScore,
    detectionReasons,
    isConnected: true,
    lastConnected: now,
  }
}
