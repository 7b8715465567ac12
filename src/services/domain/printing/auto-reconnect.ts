import { z } from 'zod'

import { asyncStore } from '@/services/platform/device/async-store'
import { parseJsonRecord } from '@/utils/json'
import { createSingleFlight } from '@/utils/single-flight'

import { BluetoothDeviceService as bluetooth } from './bluetooth'
import { answersOverTcp } from './delivery/transports'
import { getSavedPrinters, updatePrinterStatus } from './saved-printers'
import { type CheckOptions, validateSavedPrinterConnection } from './saved-printers/connection-check'
import type { SavedPrinter } from './types'

const SETTINGS_KEY = 'auto_reconnect_settings'
const REST_MS = 300_000

const settingsSchema = z.object({
  enabled: z.boolean().catch(true),
  /** In seconds; read at the start. */
  checkInterval: z.number().positive().catch(20),
  /** Only shown in the settings: the passes use the default. */
  maxRetries: z.number().catch(2),
  onlyWhenAppActive: z.boolean().catch(true),
})
const defaultSettings = settingsSchema.parse({})

export type AutoReconnectSettings = z.infer<typeof settingsSchema>

export interface PrinterReconnectionEvent {
  printerId: string
  printerName: string
  status: 'attempting' | 'success' | 'failed'
  error?: string
  timestamp: number
}

export interface AutoReconnectStatus {
  isRunning: boolean
  /** The defaults, not the stored ones. */
  settings: AutoReconnectSettings
  retryStatus: { printerId: string; retries: number; lastAttempt: number }[]
}

type Listener = (event: PrinterReconnectionEvent) => void

/** Null while the service is stopped. A pass that still runs then keeps its own map. */
let attempts: Map<string, { retries: number; lastAttempt: number }> | null = null
let timer: ReturnType<typeof setInterval> | undefined
let stops = 0
let listeners: Listener[] = []
const passes = createSingleFlight<void>()

function emitReconnectionEvent(
  printer: SavedPrinter,
  status: PrinterReconnectionEvent['status'],
  error?: string,
) {
  const event = { printerId: printer.id, printerName: printer.name, status, error, timestamp: Date.now() }
  for (const listener of listeners) {
    try {
      listener(event)
    } catch (failure) {
      console.error('[AutoReconnect] A listener failed:', failure)
    }
  }
}

/**
 * Stores the printer's status, and answers why it is not connected. The check of a network printer reads only its
 * record, which proves nothing: one that has failed must answer again before it counts as connected.
 */
async function updateStatus(id: string, options?: CheckOptions): Promise<string | undefined> {
  const { printer, error } = await validateSavedPrinterConnection(id, options)
  if (error) return error
  if (printer?.connectionType === 'Network') {
    // Most take one connection at a time, so one that works is left alone.
    if (printer.isConnected) return undefined
    if (!(await answersOverTcp(printer.ipAddress, parseInt(printer.port, 10)))) return 'network_unreachable'
  }
  await updatePrinterStatus(id, true)
  return undefined
}

async function reconnect(printer: SavedPrinter): Promise<boolean> {
  emitReconnectionEvent(printer, 'attempting')
  const error = await updateStatus(printer.id, { inBackground: true })
  emitReconnectionEvent(printer, error ? 'failed' : 'success', error)
  return !error
}

async function runPass(history: NonNullable<typeof attempts>): Promise<void> {
  const printers = await getSavedPrinters()
  const now = Date.now()
  for (const printer of printers) {
    const { retries, lastAttempt } = history.get(printer.id) ?? { retries: 0, lastAttempt: 0 }
    const isResting = retries >= defaultSettings.maxRetries
    if (now - lastAttempt < (isResting ? REST_MS : Math.min(5000 * 2 ** retries, 120_000))) continue
    const failuresBefore = isResting ? 0 : retries
    history.set(printer.id, {
      retries: (await reconnect(printer)) ? 0 : failuresBefore + 1,
      lastAttempt: now,
    })
  }
}

/** A pass that falls due during another is skipped, and ends with that one. */
async function checkAndReconnectPrinters(): Promise<void> {
  const history = attempts
  if (!history) return
  await passes
    .run(() => runPass(history))
    .catch((error) => console.error('[AutoReconnect] Error during reconnection check:', error))
}

async function getSettings(): Promise<AutoReconnectSettings> {
  try {
    return settingsSchema.parse(parseJsonRecord(await asyncStore.getItem(SETTINGS_KEY)) ?? {})
  } catch (error) {
    console.error('[AutoReconnect] Failed to read settings:', error)
    return { ...defaultSettings }
  }
}

/** Ends with the first pass. */
async function start(): Promise<void> {
  const stopsBefore = stops
  const { enabled, checkInterval } = await getSettings()
  if (!enabled || attempts || stops !== stopsBefore) return
  attempts = new Map()
  await checkAndReconnectPrinters()
  if (stops === stopsBefore) timer = setInterval(checkAndReconnectPrinters, checkInterval * 1000)
}

/** Also removes every listener. */
function stop(): void {
  stops++
  clearInterval(timer)
  attempts = null
  listeners = []
}

async function updateSettings(changes: Partial<AutoReconnectSettings>): Promise<void> {
  try {
    const settings = { ...(await getSettings()), ...changes }
    await asyncStore.setItem(SETTINGS_KEY, JSON.stringify(settings))
    if (settings.enabled) void start()
    else if (attempts) stop()
  } catch (error) {
    console.error('[AutoReconnect] Failed to update settings:', error)
  }
}

/** At the user's wish, running or not: no events, no back-off, and missing permissions are asked for. */
async function updateAllPrinterStatus(): Promise<void> {
  const printers = await getSavedPrinters()
  if (printers.some(({ connectionType }) => connectionType === 'Bluetooth')) await bluetooth.initialize()
  for (const { id } of printers) await updateStatus(id)
}

const getStatus = (): AutoReconnectStatus => ({
  isRunning: attempts !== null,
  settings: { ...defaultSettings },
  retryStatus: [...(attempts ?? [])]
    .filter(([, { retries }]) => retries > 0)
    .map(([printerId, attempt]) => ({ printerId, ...attempt })),
})

/** Keeps the saved printers connected, and their status true, in the background. Nothing here throws. */
export const AutoReconnectService = {
  start,
  stop,
  cleanup: stop,
  forceCheck: checkAndReconnectPrinters,
  getSettings,
  updateSettings,
  updateAllPrinterStatus,
  getStatus,
  addEventListener(listener: Listener): void {
    listeners = [...listeners, listener]
  },
  removeEventListener(listener: Listener): void {
    const first = listeners.indexOf(listener)
    listeners = listeners.filter((_, index) => index !== first)
  },
}
