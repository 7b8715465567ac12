/*
 * Turns a saved printer into text for the screens: its address and a list of its details. Both
 * depend on connectionType, which decides which fields the record has.
 */
import type { SavedPrinter } from '@/services/domain/printing'

/** No printer tells how wide its paper is. */
export const PAPER_WIDTH_HINT =
  'Are lines broken too early or too late? Put the width of the paper into the name: "Kitchen 58" or "Kitchen 80".'

export const addressOf = (printer: SavedPrinter): string =>
  printer.connectionType === 'Bluetooth' ? printer.bluetoothAddress : `${printer.ipAddress}:${printer.port}`

/** One line for each thing that the record knows. */
export function listDeviceInformation(printer: SavedPrinter): string[] {
  // RSSI is checked by hand, because the template would turn a missing value into "undefined dBm",
  // which the filter below would keep.
  const connection =
    printer.connectionType === 'Bluetooth'
      ? {
          'MAC Address': printer.bluetoothAddress,
          'Bluetooth Type': printer.transportType,
          RSSI: printer.rssi === undefined ? undefined : `${printer.rssi} dBm`,
          'Detection Score': printer.detectionScore?.toFixed(1),
        }
      : { 'IP Address': printer.ipAddress, Port: printer.port }
  // Lines come out in the order written here, and empty values are dropped. A score of 0 has
  // already become "0.0" and stays.
  return Object.entries({
    ID: printer.id,
    Connection: printer.connectionType,
    ...connection,
    'Last Connected': printer.lastConnected?.toLocaleString(),
    'Saved At': printer.savedAt?.toLocaleString(),
    'Last Seen': printer.lastSeenAt?.toLocaleString(),
  }).flatMap(([name, value]) => (value ? [`${name}: ${value}`] : []))
}
