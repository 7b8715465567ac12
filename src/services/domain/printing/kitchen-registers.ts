import { z } from 'zod'

import { backendNow } from '@/services/platform/backend-clock'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { isKitchenProfile, usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import { withTimeLimit } from '@/utils/time'

// Waiters carry phones without a printer: what they have to know is whether another register prints for the kitchen.

/** One that was assigned and is gone counts: its tickets are missed. */
export const hasKitchenPrinter = (): boolean =>
  usePrinterProfilesStore
    .getState()
    .profiles.some((profile) => profile.enabled && profile.assignedPrinterId && isKitchenProfile(profile))

/** Goes to the backend with the record of this device. */
export function describeKitchenPrinting() {
  const { printTicketsOnSave, autoPrintReceivedTickets } = useTicketDisplaySettingsStore.getState()
  const hasPrinter = hasKitchenPrinter()
  return {
    printsTickets: hasPrinter && (printTicketsOnSave || autoPrintReceivedTickets),
    printsReceivedTickets: hasPrinter && autoPrintReceivedTickets,
  }
}

const printing = z
  .object({ printsTickets: z.boolean(), printsReceivedTickets: z.boolean() })
  .catch({ printsTickets: false, printsReceivedTickets: false })

const PATIENCE_MS = 1000
/** The kitchen has a register's slips all evening, also when that has been switched off since. */
const EVENING_MS = 12 * 3_600_000
/** Registers tell of themselves every minute. */
const RUNNING_MS = 300_000

/** What the registers of the location do for the kitchen. Null when that cannot be found out now. */
export async function findKitchenPrinting(locationId: string | null | undefined) {
  if (!locationId || !(await mayBeOnline())) return null
  const now = +backendNow()
  const read = supabase
    .from('pos_devices')
    .select('metadata, last_seen_at')
    .eq('location_id', locationId)
    .gte('last_seen_at', new Date(now - EVENING_MS).toISOString())
  const { data } = await withTimeLimit(read, PATIENCE_MS, () => ({ data: null }))
  const registers = data?.map(({ metadata, last_seen_at }) => ({
    ...printing.parse(metadata),
    isRunning: now - Date.parse(last_seen_at) < RUNNING_MS,
  }))
  return registers
    ? {
        printsTickets: registers.some((register) => register.printsTickets),
        printsReceivedTickets: registers.some((one) => one.printsReceivedTickets && one.isRunning),
      }
    : null
}
