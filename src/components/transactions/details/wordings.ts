import type { TransactionLine } from '@/types/transaction'

/** How one of the three views of a payment words what they all show. */
export interface Wording {
  customer: string
  lines: string
  /** Stands in for the lines of a sale without any. Left out, their section is too. */
  noLines?: string
  sums: string
  line: (
    line: TransactionLine,
    formatMoney: (amount: number) => string,
  ) => { name: string; count?: string; caption?: string | null }
}

const UNKNOWN = 'Unknown Item'

export const panelWording: Wording = {
  customer: 'CUSTOMER INFORMATION',
  lines: 'SOLD ITEMS',
  noLines: 'No items in this transaction',
  sums: 'TOTAL BREAKDOWN',
  line: ({ itemName, variationName, quantity }) => ({
    name: itemName || UNKNOWN,
    count: `x${quantity > 0 ? quantity : 1}`,
    caption: variationName,
  }),
}

const byId = (label: string, id?: string | null) => id && `${label}: ${id.slice(0, 6)}`

export const sheetWording: Wording = {
  customer: 'Customer Info',
  lines: 'Items Purchased',
  sums: 'Amount',
  line: ({ itemName, item_id, variationName, variation_id, quantity }) => ({
    name: itemName || byId('Item ID', item_id) || UNKNOWN,
    caption: `${variationName || byId('Var ID', variation_id) || ''} (x${quantity})`.trim(),
  }),
}

export const screenWording: Wording = {
  customer: 'Customer',
  lines: 'Items',
  noLines: '',
  sums: 'Payment Summary',
  line: ({ itemName, quantity, price_per_unit }, formatMoney) => ({
    name: itemName || UNKNOWN,
    caption: `${quantity} x ${formatMoney(price_per_unit)}`,
  }),
}
