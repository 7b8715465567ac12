export type PrinterProfileFunction = 'receipt' | 'kitchen_ticket' | 'bill' | 'department_ticket' | 'label'

export type PrinterCapability = 'receipts' | 'in_person_order_tickets' | 'bill_printing'

export interface PrinterProfileOptions {
  /** The departments whose kitchen tickets the profile prints. */
  departmentIds?: string[]
  printAutomatically?: boolean
  removeTopMargin?: boolean
  singleItemPerTicket?: boolean
  combineIdenticalItems?: boolean
  printKitchenNames?: boolean
  [key: string]: unknown
}

/** Which saved printer of this device prints which jobs. */
export interface PrinterProfile {
  id: string
  name: string
  function: PrinterProfileFunction
  enabled: boolean
  assignedPrinterId: string | null
  options: PrinterProfileOptions
  capabilities: Partial<Record<PrinterCapability, boolean>>
  /** Epoch milliseconds. */
  createdAt: number
  updatedAt: number
}
