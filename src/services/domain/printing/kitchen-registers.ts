import { z } from 'zod'

import { backendNow } from '@/services/platform/backend-clock'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { isKitchenProfile, usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import type { PrinterProfile } from '@/types/printer-profile'
import { withTimeLimit } from '@/utils/time'

// Waiters carry phones without a printer: what they have to know is whether another register prints for the kitchen.

/** Also true if the profile's printer was removed since: the kitchen misses its tickets. */
const hasPrinterFor = (isMeant: (profile: PrinterProfile) => boolean): boolean =>
  usePrinterProfilesStore
    .getState()
    .profiles.some((profile) => profile.enabled && profile.assignedPrinterId && isMeant(profile))

export const hasKitchenPrinter = () => hasPrinterFor(isKitchenProfile)

/** Goes to the backend with the record of this device. */
export function describeKitchenPrinting() {
  const { printTicketsOnSave, autoPrintReceivedTickets } = useTicketDisplaySettingsStore.getState()
  const isPrinting = hasKitchenPrinter()
  return {
    printsTickets: isPrinting && (printTicketsOnSave || autoPrintReceivedTickets),
    printsReceivedTickets: isPrinting && autoPrintReceivedTickets,
    // Where the kitchen has no printer, web orders print on the receipt printer.
    printsWebOrders: isPrinting || hasPrinterFor((profile) => profile.function === 'receipt'),
  }
}

const printing = z
  .object({
    printsTickets: z.boolean(),
    printsReceivedTickets: z.boolean(),
    /** Missing from older versions, which always print them. */
    printsWebOrders: z.boolean().optional(),
  })
  .catch({ printsTickets: false, printsReceivedTickets: false })

/** While somebody waits for a notice. */
const PATIENCE_MS = 1000
/** A register that was switched off this evening counts too: the kitchen has its slips. */
const EVENING_MS = 12 * 3_600_000
/** Registers tell of themselves every minute. */
const RUNNING_MS = 180_000

/** What the registers of the location do for the kitchen. Null when that cannot be found out now. */
export async function findKitchenPrinting(locationId: string | null | undefined, patience = PATIENCE_MS) {
  if (!locationId || !(await mayBeOnline())) return null
  const now = +backendNow()
  const read = supabase
    .from('pos_devices')
    .select('metadata, last_seen_at')
    .eq('location_id', locationId)
    .gte('last_seen_at', new Date(now - EVENING_MS).toISOString())
  const { data } = await withTimeLimit(read, patience, () => ({ data: null }))
  const registers = data?.map(({ metadata, last_seen_at }) => ({
    ...printing.parse(metadata),
    isRunning: now - Date.parse(last_seen_at) < RUNNING_MS,
  }))
  return registers
    ? {
        printsTickets: registers.some((register) => register.printsTickets),
        printsReceivedTickets: registers.some((one) => one.printsReceivedTickets && one.isRunning),
        /** Also when the register that prints them is off. */
        expectsReceivedTickets: registers.some((one) => one.printsReceivedTickets),
        printsWebOrders: registers.some((one) => one.printsWebOrders !== false && one.isRunning),
      }
    : null
}
