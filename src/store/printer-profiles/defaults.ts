/*
 * Builds the starting set of printer profiles for receipts, kitchen tickets and bills, all enabled
 * and without a printer. The bill profile has its own builder because a stored set may need that
 * one alone.
 */
import type { PrinterProfile } from '@/types/printer-profile'

/**
 * `findProfileForDepartment` falls back on this id, which stored profiles carry too, so a new
 * value would cut them off from it.
 */
export const DEFAULT_KITCHEN_PROFILE_ID = 'profile-kitchen-default'

const fresh = (now: number) => ({ enabled: true, assignedPrinterId: null, createdAt: now, updatedAt: now })

/**
 * Spread before the one capability that is true. An explicit false matters: `isKitchenProfile`
 * looks at the function only when the capability is missing.
 */
const noCapabilities = { receipts: false, in_person_order_tickets: false, bill_printing: false }

export const defaultBillProfile = (now: number): PrinterProfile => ({
  id: 'profile-bill-default',
  name: 'Bills',
  function: 'bill',
  options: { printAutomatically: false, removeTopMargin: false },
  capabilities: { ...noCapabilities, bill_printing: true },
  ...fresh(now),
})

export const defaultProfiles = (now: number): PrinterProfile[] => [
  {
    id: 'profile-receipt-default',
    name: 'Receipts',
    function: 'receipt',
    options: { printAutomatically: false, removeTopMargin: false },
    capabilities: { ...noCapabilities, receipts: true },
    ...fresh(now),
  },
  {
    id: DEFAULT_KITCHEN_PROFILE_ID,
    name: 'Kitchen',
    function: 'kitchen_ticket',
    options: {
      singleItemPerTicket: false,
      combineIdenticalItems: true,
      printKitchenNames: true,
      removeTopMargin: false,
    },
    capabilities: { ...noCapabilities, in_person_order_tickets: true },
    ...fresh(now),
  },
  defaultBillProfile(now),
]
