import { createSingleFlight } from '@/utils/single-flight'

import { BluetoothDeviceService as bluetooth } from '../bluetooth'
import type { SavedPrinter } from '../types'
import { getPrinterById, getSavedPrinters, updatePrinterStatus } from '.'
import { sortPrinters } from './record'

export interface ConnectionCheck {
  isValid: boolean
  printer: SavedPrinter | null
  error?: string
}

export interface CheckOptions {
  /** Nobody asked for this check: it does not ask for the adapter, breaks off no scan, and leaves alone what works. */
  inBackground?: boolean
}

const NOT_SAVED: ConnectionCheck = { isValid: false, printer: null, error: 'No saved printer found.' }

// A silent printer takes 13 s to give up on. Unshared, the polls would pile up in front of every print.
const reconnecting = createSingleFlight<boolean>()

/** For so long the background check trusts a Bluetooth printer that it has reached: others want to print there too. */
const TRUSTED_MS = 300_000
const reachedAt = new Map<string, number>()

async function isReachable(address: string, { inBackground }: CheckOptions): Promise<boolean> {
  if (!inBackground) await bluetooth.switchOn()
  else if (Math.abs(Date.now() - (reachedAt.get(address) ?? 0)) < TRUSTED_MS) return true
  if (await bluetooth.isAddressConnected(address)) return true
  if (inBackground && bluetooth.isCurrentlyScanning()) return false
  return reconnecting.run(
    async () => (await bluetooth.ensureConnected(address)).success && bluetooth.isAddressConnected(address),
    address,
  )
}

/** Nothing is sent to a network printer: only its record is looked at. */
async function findFault(printer: SavedPrinter, options: CheckOptions): Promise<string | null> {
  if (printer.connectionType === 'Network') {
    return Number.isNaN(parseInt(printer.port, 10)) ? 'Saved network printer configuration is invalid.' : null
  }
  try {
    const { bluetoothAddress: address, isConnected } = printer
    // A print that failed since has found out more.
    if (!isConnected) reachedAt.delete(address)
    if (!(await isReachable(address, options))) return 'Bluetooth printer is disconnected.'
    if (!reachedAt.has(address) || !options.inBackground) reachedAt.set(address, Date.now())
    return null
  } catch (error) {
    console.warn('[ThermalPrinter] Bluetooth connection check failed:', error)
    return 'Bluetooth connection check failed.'
  }
}

function withOutcome(printer: SavedPrinter, isValid: boolean): SavedPrinter {
  if (!isValid) return { ...printer, isConnected: false }
  if (printer.connectionType === 'Network') return printer
  const now = new Date()
  return { ...printer, isConnected: true, lastSeenAt: now, lastConnected: now }
}

/** Checks the first saved printer when the id is left out. Only a failure is stored. */
export async function validateSavedPrinterConnection(
  printerId?: string,
  options: CheckOptions = {},
): Promise<ConnectionCheck> {
  const checked = printerId ? await getPrinterById(printerId) : (await getSavedPrinters())[0]
  if (!checked) return NOT_SAVED
  const error = await findFault(checked, options)
  if (error) await updatePrinterStatus(checked.id, false)

  // It may have been renamed or removed meanwhile.
  const current = await getPrinterById(checked.id)
  if (!current) return NOT_SAVED
  return { isValid: !error, printer: withOutcome(current, !error), ...(error && { error }) }
}

export async function refreshPrinterConnectionStatus(options?: CheckOptions): Promise<SavedPrinter[]> {
  const outcomes = new Map<string, boolean>()
  for (const { id } of await getSavedPrinters()) {
    outcomes.set(id, (await validateSavedPrinterConnection(id, options)).isValid)
  }
  const printers = (await getSavedPrinters()).map((printer) => {
    const isValid = outcomes.get(printer.id)
    return isValid === undefined ? printer : withOutcome(printer, isValid)
  })
  return sortPrinters(printers)
}

/** May take as long as connecting to every Bluetooth printer: a sale must not wait for it. */
export async function hasConnectedPrinter(options?: CheckOptions): Promise<boolean> {
  for (const { id } of await getSavedPrinters()) {
    if ((await validateSavedPrinterConnection(id, options)).isValid) return true
  }
  return false
}
