import { usePrinterProfilesStore, whenPrinterProfilesLoaded } from '@/store/usePrinterProfilesStore'

import type { PrinterInput, SavedPrinter } from '../types'
import { normalizePrinter } from './record'
import { changePrinters, loadSavedPrintersFromStorage } from './storage'

let hasAssignedProfiles = false

/**
 * A printer is assigned only once per run of the app, so that a profile that is cleared on purpose stays cleared. After
 * the last printer was removed, the next one is assigned again.
 */
async function assignToProfilesWithoutPrinter(printerId: string): Promise<void> {
  await whenPrinterProfilesLoaded()
  if (hasAssignedProfiles) return
  try {
    const { profiles, assignPrinter } = usePrinterProfilesStore.getState()
    for (const profile of profiles) if (!profile.assignedPrinterId) assignPrinter(profile.id, printerId)
    hasAssignedProfiles = true
  } catch (error) {
    console.warn('[ThermalPrinter] Failed to assign the first printer to profiles:', error)
  }
}

/** Empty when the list cannot be read. */
export async function getSavedPrinters(): Promise<SavedPrinter[]> {
  try {
    const printers = await loadSavedPrintersFromStorage()
    if (printers[0]) await assignToProfilesWithoutPrinter(printers[0].id)
    return printers
  } catch (error) {
    console.error('[ThermalPrinter] Failed to load saved printers:', error)
    return []
  }
}

export const getPrinterById = async (id: string): Promise<SavedPrinter | null> =>
  (await getSavedPrinters()).find((printer) => printer.id === id) ?? null

export const getConnectedPrinters = async () =>
  (await getSavedPrinters()).filter((printer) => printer.isConnected)

export const getPreferredPrinters = getSavedPrinters

/** Adds the printer, or replaces the one with the same address. */
export async function savePrinterConnection(input: PrinterInput): Promise<void> {
  try {
    const printer = normalizePrinter(input)
    await changePrinters((printers) => {
      const now = new Date()
      const stored = printers.find(({ id }) => id === printer.id)
      const stamps = {
        savedAt: stored?.savedAt ?? printer.savedAt ?? now,
        updatedAt: now,
        lastSeenAt: now,
        lastConnected:
          printer.lastConnected ?? stored?.lastConnected ?? (printer.isConnected ? now : undefined),
      }
      return [...printers.filter((other) => other !== stored), { ...printer, ...stamps }]
    })
  } catch (error) {
    console.error('[ThermalPrinter] Failed to save printer:', error)
    throw error
  }
}

type PrinterChanges = Partial<Pick<SavedPrinter, 'name' | 'isConnected' | 'lastSeenAt' | 'lastConnected'>>

/** A printer that is not saved stays so. */
const updatePrinter = (id: string, changes: PrinterChanges) =>
  changePrinters((printers) =>
    printers.map((printer) =>
      printer.id === id ? { ...printer, ...changes, updatedAt: new Date() } : printer,
    ),
  )

export async function renamePrinter(id: string, name: string): Promise<void> {
  if (!name.trim()) throw new Error('Printer name cannot be empty.')
  await updatePrinter(id, { name })
}

/** Its profiles are left without a printer. */
export async function removePrinter(id: string): Promise<void> {
  try {
    const left = await changePrinters((printers) => printers.filter((printer) => printer.id !== id))
    if (left.length === 0) hasAssignedProfiles = false
    await whenPrinterProfilesLoaded()
    const { profiles, assignPrinter } = usePrinterProfilesStore.getState()
    for (const profile of profiles) if (profile.assignedPrinterId === id) assignPrinter(profile.id, null)
  } catch (error) {
    console.error('[ThermalPrinter] Failed to remove printer:', error)
    throw error
  }
}

/** Never fails: a receipt that came out must not be reported as failed for its bookkeeping. */
export async function updatePrinterStatus(id: string, isConnected: boolean): Promise<void> {
  const now = new Date()
  try {
    await updatePrinter(id, { isConnected, lastSeenAt: now, ...(isConnected && { lastConnected: now }) })
  } catch (error) {
    console.error('[ThermalPrinter] Failed to update printer status:', error)
  }
}
