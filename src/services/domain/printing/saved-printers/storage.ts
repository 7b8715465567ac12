import { asyncStore } from '@/services/platform/device/async-store'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { parseJsonList, parseJsonRecord } from '@/utils/json'

import type { SavedPrinter } from '../types'
import { dedupePrinters, sortPrinters } from './record'

/** The list, and two mirrors for older versions: its first network printer, and all of it again. */
const KEYS = ['saved_printers', 'saved_network_printer', 'thermal_printers'] as const

/** What each of the keys holds. */
type Texts = (string | null)[]

function parseList(text: string | null | undefined): unknown[] {
  const records = parseJsonList(text)
  if (text && text !== '[]' && records.length === 0)
    console.warn('[ThermalPrinter] Ignoring an unreadable list')
  return records
}

function fromTexts([list, firstNetwork, mirror]: Texts): SavedPrinter[] {
  const single = parseJsonRecord(firstNetwork)
  const network = single?.connectionType === 'Network' && single.ipAddress ? [single] : []
  return sortPrinters(dedupePrinters([...parseList(list), ...network, ...parseList(mirror)]))
}

function toTexts(printers: SavedPrinter[]): Texts {
  const list = printers.length > 0 ? JSON.stringify(printers) : null
  const network = printers.find((printer) => printer.connectionType === 'Network')
  return [list, network ? JSON.stringify(network) : null, list]
}

/** Writes only the keys that differ: the list is read every few seconds, all day. */
async function persistPrinters(printers: SavedPrinter[], stored: Texts): Promise<void> {
  const texts = toTexts(printers)
  for (const [index, key] of KEYS.entries()) {
    const text = texts[index]
    if (text !== stored[index]) await (text ? asyncStore.setItem(key, text) : asyncStore.removeItem(key))
  }
}

const locked = createTaskQueue()

/** Reads, changes and writes under one lock, so that no change is made to an outdated list. */
export const changePrinters = (
  change: (printers: SavedPrinter[]) => SavedPrinter[],
): Promise<SavedPrinter[]> =>
  locked(async () => {
    const stored = await Promise.all(KEYS.map((key) => asyncStore.getItem(key)))
    const printers = sortPrinters(dedupePrinters(change(fromTexts(stored))))
    await persistPrinters(printers, stored)
    return printers
  })

/** Also brings the three keys into step. */
export const loadSavedPrintersFromStorage = () => changePrinters((printers) => printers)
