/*
 * Defines the printable tasks once, for the switches and the profile list alike, and reduces a set
 * of capabilities to a single profile function.
 */
import type { PrinterProfile, PrinterProfileFunction } from '@/types/printer-profile'

/** What a profile can print, in the order in which it is shown. */
export const TASKS = [
  {
    flag: 'receipts',
    icon: 'receipt-outline',
    title: 'Receipts',
    subtitle: 'Customer sales receipts',
    summary: 'Receipts',
  },
  {
    flag: 'in_person_order_tickets',
    icon: 'restaurant-outline',
    title: 'Kitchen Tickets',
    subtitle: 'Orders for kitchen/bar',
    summary: 'In-person order tickets',
  },
  {
    flag: 'bill_printing',
    icon: 'document-text-outline',
    title: 'Bills',
    subtitle: 'Pre-payment bills',
    summary: 'Bill printing',
  },
] as const

/**
 * The order of the checks is the priority: kitchen tickets win over receipts, and bills are what
 * remains. Receipts plus kitchen tickets give 'kitchen_ticket'; with no flag set the result is
 * still 'bill'.
 */
export function functionOf(capabilities: PrinterProfile['capabilities']): PrinterProfileFunction {
  if (capabilities.in_person_order_tickets) return 'kitchen_ticket'
  return capabilities.receipts ? 'receipt' : 'bill'
}
