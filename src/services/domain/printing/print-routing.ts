import { usePrinterProfilesStore, whenPrinterProfilesLoaded } from '@/store/usePrinterProfilesStore'
import type { PrinterProfileFunction } from '@/types/printer-profile'

import { layOut, printOnceOverNetwork, printRawTextWithPrinter, type PrintText } from './delivery'
import { defaultConfig } from './delivery/config'
import { runSerial } from './delivery/queue'
import { printBluetoothEscpos } from './delivery/transports'
import { appendFullCutCommand, generateReceiptPayload, shouldForceBillCut } from './layouts/receipt-payload'
import type { ReceiptData } from './receipt-data'
import { getPrinterById, getSavedPrinters } from './saved-printers'
import { normalizeBluetoothPrinter } from './saved-printers/record'
import type { PrintConfig, SavedPrinter } from './types'

type Overrides = Partial<PrintConfig>

export async function requireProfileId(
  name: PrinterProfileFunction,
  whenMissing = `No enabled printer profile found for function: ${name}`,
): Promise<string> {
  await whenPrinterProfilesLoaded()
  const profile = usePrinterProfilesStore.getState().getProfileByFunction(name)
  if (!profile) throw new Error(whenMissing)
  return profile.id
}

export async function requirePrinterOf(profileId: string): Promise<SavedPrinter> {
  await whenPrinterProfilesLoaded()
  const profile = usePrinterProfilesStore
    .getState()
    .profiles.find(({ id, enabled }) => id === profileId && enabled)
  if (!profile?.assignedPrinterId) throw new Error('No enabled profile with assigned printer')
  const printer = await getPrinterById(profile.assignedPrinterId)
  if (!printer) throw new Error('Assigned printer not found for profile')
  return printer
}

export const receiptText =
  (data: ReceiptData, forceAutoCut = false) =>
  (charactersPerLine: number): string => {
    const text = generateReceiptPayload(data, charactersPerLine)
    return forceAutoCut || shouldForceBillCut(data) ? appendFullCutCommand(text) : text
  }

// Through the profiles

export async function printRawTextByProfileId(profileId: string, text: PrintText, overrides?: Overrides) {
  try {
    return await printRawTextWithPrinter(await requirePrinterOf(profileId), text, overrides)
  } catch (error) {
    console.warn(`[ThermalPrinter] Printing through profile ${profileId} failed:`, error)
    throw error
  }
}

export const printRawTextByFunction = async (
  name: PrinterProfileFunction,
  text: PrintText,
  overrides?: Overrides,
) => printRawTextByProfileId(await requireProfileId(name), text, overrides)

export const printReceiptByProfileId = async (
  profileId: string,
  data: ReceiptData,
  overrides?: Overrides,
  options?: { forceAutoCut?: boolean },
) => printRawTextByProfileId(profileId, receiptText(data, options?.forceAutoCut), overrides)

export async function printReceiptByFunction(
  data: ReceiptData,
  overrides?: Overrides,
  finish = (text: string) => text,
) {
  const profileId = await requireProfileId('receipt', 'No enabled receipt printer profile is configured')
  return printRawTextByProfileId(profileId, (width) => finish(receiptText(data, true)(width)), overrides)
}

export const printReceiptHonoringProfiles = printReceiptByFunction

export const printReceiptByFunctionName = async (
  name: PrinterProfileFunction,
  data: ReceiptData,
  overrides?: Overrides,
) => printReceiptByProfileId(await requireProfileId(name), data, overrides, { forceAutoCut: name === 'bill' })

// Past the profiles

export async function printToConnectedPrinter(data: ReceiptData, overrides?: Overrides) {
  const [printer] = await getSavedPrinters()
  if (!printer) throw new Error('No saved printer found. Please add a printer in Settings.')
  return printRawTextWithPrinter(printer, receiptText(data), overrides)
}

export const printReceiptBluetooth = (data: ReceiptData, bluetoothAddress: string, overrides?: Overrides) =>
  runSerial(
    () => normalizeBluetoothPrinter({ bluetoothAddress }),
    (printer, hooks) => {
      const text = (width: number) => generateReceiptPayload(data, width)
      return printBluetoothEscpos(printer, layOut(text, printer, overrides), overrides, hooks)
    },
  )

export function printReceiptNetwork(
  data: ReceiptData,
  ipAddress: string,
  port: string,
  overrides?: Overrides,
) {
  const { printerWidthMM, printerNbrCharactersPerLine, timeout } = { ...defaultConfig, ...overrides }
  const config = { printerWidthMM, printerNbrCharactersPerLine, timeout }
  return printOnceOverNetwork({ ipAddress, port }, (width) => generateReceiptPayload(data, width), config)
}
