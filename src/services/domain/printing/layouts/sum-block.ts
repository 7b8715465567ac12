import { toCents } from '@/utils/money'

import {
  discountLabel,
  isRounding,
  type ReceiptData,
  type ReceiptTaxLine,
  surchargeOf,
} from '../receipt-data'
import { formatPrice } from './formats'
import { clipped, type Columns, left, type Line } from './markup'

interface TaxRow {
  label: string
  amount: number
  /** On top of the prices, not inside them. */
  isAdded: boolean
}

/** Smaller amounts are rounding errors. */
const SMALLEST_AMOUNT = 0.005

const isDue = ({ amount }: TaxRow) => amount >= SMALLEST_AMOUNT

const addedTaxOf = (data: ReceiptData): number => Math.min(Math.max(0, data.tax || 0), surchargeOf(data))

const rankOf = ({ method }: ReceiptTaxLine) => (method === 'inclusive' ? 0 : method === 'exclusive' ? 1 : 2)

function toTaxRow({ name, method, amount }: ReceiptTaxLine): TaxRow {
  const suffix = method === 'inclusive' ? ' (Inclusive)' : method === 'exclusive' ? ' (Exclusive)' : ''
  return { label: clipped((name || 'Tax').trim() + suffix, 28), amount, isAdded: method === 'exclusive' }
}

export function receiptTaxRows(data: ReceiptData): TaxRow[] {
  if (data.taxBreakdown.length > 0) {
    return [...data.taxBreakdown]
      .sort((a, b) => rankOf(a) - rankOf(b) || a.name.localeCompare(b.name))
      .map(toTaxRow)
  }
  const added = addedTaxOf(data)
  return [
    { label: 'Tax (Inclusive):', amount: data.tax - added, isAdded: false },
    { label: 'Tax (Exclusive):', amount: added, isAdded: true },
  ].filter(isDue)
}

/** A bill names only the tax that explains its total. */
export const billTaxRows = (data: ReceiptData): TaxRow[] =>
  [{ label: 'Tax:', amount: addedTaxOf(data), isAdded: true }].filter(isDue)

/** What a delivery costs beyond its goods is its fee, as in the books. */
export const onlineOrderTaxRows = (data: ReceiptData): TaxRow[] => {
  const label = data.orderType === 'delivery' ? 'Delivery fee:' : 'Tax:'
  return [{ label, amount: data.tax, isAdded: addedTaxOf(data) >= SMALLEST_AMOUNT }].filter(isDue)
}

/** What is missing between the terms and the total once each is rounded to the cent. */
function roundingOf(terms: number[], total: number): number {
  const sum = (amounts: number[]) => amounts.reduce((all, amount) => all + amount, 0)
  if (Math.abs(total - sum(terms)) >= SMALLEST_AMOUNT) return 0
  return (toCents(total) - sum(terms.map((term) => Math.sign(term) * toCents(Math.abs(term))))) / 100
}

/** From the subtotal to the rule above the total. */
export function sumBlock(
  data: ReceiptData,
  { pad, priced, doubleRule }: Columns,
  discountRow: string,
  taxes: TaxRow[],
): Line[] {
  const signed = (label: string, amount: number) =>
    left(pad(label, `${amount < 0 ? '-' : ''}${formatPrice(Math.abs(amount))}`))
  const discount = Math.min(data.discountAmount, data.subtotal)
  const { namedDiscount: named } = data
  const added = taxes.filter((tax) => tax.isAdded).map((tax) => tax.amount)
  const rounding = roundingOf([data.subtotal, -discount, ...added], data.total)
  return [
    left(priced('Sub Total:', data.subtotal)),
    discount > 0 &&
      signed(isRounding(discount, data.total, data.paymentMethod) ? 'Rounding:' : discountRow, -discount),
    named !== undefined && left(`    ${discountLabel(named.name)}: -${formatPrice(named.amount)}`),
    ...taxes.map(({ label, amount }) => left(priced(label, amount))),
    rounding !== 0 && signed('Rounding:', rounding),
    left(doubleRule),
  ]
}
