/*
 * Turns records of unknown shape, from storage or from a caller, into printers with one canonical
 * id each, and merges and orders lists of them. A field that cannot be read falls back to a
 * default or to undefined, while a record that is no object or has no address throws. A list drops
 * such records one by one, and a single save passes the error on.
 */
import { z } from 'zod'

import { normalizeBluetoothAddress } from '../bluetooth/devices'
import type { BluetoothPrinter, NetworkPrinter, SavedPrinter } from '../types'

/**
 * A wrong value counts as a missing one, so a bad extra such as an rssi of "weak" does not cost
 * the whole printer.
 */
const orMissing = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined)
/**
 * Numbers become text, so that port 9100 and port "9100" lead to the same id. Whatever else is no
 * string becomes "".
 */
const trimmed = z
  .union([z.string(), z.number().transform(String)])
  .pipe(z.string().trim())
  .catch('')
/**
 * JSON turns dates into strings, and this turns them back. The union comes first because coercion
 * alone would make null a date in 1970.
 */
const moment = orMissing(z.union([z.date(), z.string(), z.number()]).pipe(z.coerce.date()))

const commonFields = z.object({
  name: trimmed,
  isConnected: z.coerce.boolean().catch(false),
  savedAt: moment,
  updatedAt: moment,
  lastSeenAt: moment,
  lastConnected: moment,
})

const networkFields = commonFields.extend({ ipAddress: trimmed, port: trimmed })

const bluetoothFields = commonFields.extend({
  id: trimmed,
  bluetoothAddress: trimmed,
  deviceName: orMissing(z.string()),
  transportType: orMissing(z.enum(['Classic', 'BLE'])),
  rssi: orMissing(z.number()),
  isConnectable: orMissing(z.boolean()),
  services: orMissing(z.array(z.string())),
  detectionScore: orMissing(z.number()),
  detectionReasons: orMissing(z.array(z.string())),
})

export function normalizeBluetoothPrinter(record: unknown): BluetoothPrinter {
  const fields = bluetoothFields.parse(record)
  // Some records have the address only in their id: "bt:aa:bb:cc:dd:ee:01" is read without its
  // prefix.
  const bluetoothAddress = normalizeBluetoothAddress(fields.bluetoothAddress || fields.id.replace(/^bt:/, ''))
  if (!bluetoothAddress) throw new Error('Bluetooth printer address is required.')
  const name = fields.name || 'Bluetooth Printer'
  return { ...fields, id: `bt:${bluetoothAddress}`, name, connectionType: 'Bluetooth', bluetoothAddress }
}

export function normalizeNetworkPrinter(record: unknown): NetworkPrinter {
  const fields = networkFields.parse(record)
  if (!fields.ipAddress) throw new Error('Network printer IP address is required.')
  // Filled in before the id is built, so that a record without a port and one with 9100 are the
  // same printer. Text that is no number is kept here, and the connection check reports it.
  const port = fields.port || '9100'
  const name = fields.name || 'Network Printer'
  return { ...fields, id: `net:${fields.ipAddress}:${port}`, name, connectionType: 'Network', port }
}

/** The oldest records name no connection type: they are network printers. */
export const normalizePrinter = (record: unknown): SavedPrinter =>
  (record as Partial<SavedPrinter> | null)?.connectionType === 'Bluetooth'
    ? normalizeBluetoothPrinter(record)
    : normalizeNetworkPrinter(record)

/** Of two records of one printer, the later takes the place of the earlier. */
export function dedupePrinters(records: unknown[]): SavedPrinter[] {
  // A replaced printer keeps the position of its first record, since a Map does not move a key
  // that is set again.
  const byId = new Map<string, SavedPrinter>()
  for (const record of records) {
    try {
      const printer = normalizePrinter(record)
      byId.set(printer.id, printer)
    } catch (error) {
      console.warn('[ThermalPrinter] Skipping an unreadable printer record:', error)
    }
  }
  return [...byId.values()]
}

/**
 * A printer that was never connected counts as 0 and comes after those with a date.
 */
const connectedAt = (printer: SavedPrinter) => printer.lastConnected?.getTime() ?? 0

/** Connected ones first, then the most recently connected. */
export const sortPrinters = (printers: SavedPrinter[]): SavedPrinter[] =>
  [...printers].sort(
    (a, b) => Number(b.isConnected) - Number(a.isConnected) || connectedAt(b) - connectedAt(a),
  )
