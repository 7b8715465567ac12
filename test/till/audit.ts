import type { Asked } from './phones'
import { auditReceipt } from './receipt'

type Units = Record<string, number>

/** Amounts in cents. */
export interface Guest {
  name: string
  customerId: string
  phone: string
  /** What the cashier took in money, by hand. */
  taken: number
  dish: string
  /** How many are paid, as the cashier knows it. */
  sold: number
  /**
   * For goods that the cashier does not know to be paid: the number of units in each request to the phone. At most one
   * of these is a sale.
   */
  mayBeSold: number[][]
}

export interface StoredPayment {
  reference: string
  customerId: string | null
  amount: number
  discount: number
  status: string
  method: string
  parts: { amount: number; method: string }[]
  lines: { dish: string; quantity: number; total: number; addedTax: number; includedTax: number }[]
  /** As it is printed. */
  receipt?: string
}

export interface Books {
  payments: StoredPayment[]
  /** The report's, of the whole day. */
  received: number
  /** By place and dish. */
  goneFromStock: Record<string, Units>
}

const sumOf = <Row>(rows: readonly Row[], valueOf: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + valueOf(row), 0)

function countUnits(lines: readonly { dish: string; quantity: number }[]): Units {
  const units: Units = {}
  for (const { dish, quantity } of lines) units[dish] = (units[dish] ?? 0) + quantity
  return units
}

const list = (units: Units) =>
  Object.entries(units)
    .filter(([, count]) => count > 0)
    .sort()
    .map(([dish, count]) => `${count} ${dish}`)
    .join(', ') || 'nothing'

const isSale = ({ status }: StoredPayment) => status === 'completed'
const isFree = ({ method }: { method: string }) => method === 'complimentary'

/** Without what was given away. */
const moneyOf = (payment: StoredPayment) =>
  isFree(payment) ? 0 : payment.amount - sumOf(payment.parts.filter(isFree), ({ amount }) => amount)

const money = (cents: number) => (cents / 100).toFixed(2)

/** All that is wrong, each in words that begin with its class. */
export function audit(
  { payments, received, goneFromStock }: Books,
  guests: Guest[],
  asked: Asked[],
): string[] {
  const wrongs: string[] = []
  for (const { name, customerId, phone, taken, dish, sold: sure, mayBeSold } of guests) {
    const own = payments.filter((payment) => payment.customerId === customerId)
    const paidByPhone = asked.filter((one) => one.phone === phone && one.status === 'completed')
    const paid = taken + sumOf(paidByPhone, ({ amount }) => amount * 100)
    // Of these requests the gateway never said whether they were paid.
    const unclear = sumOf(
      own.filter(({ status }) => status === 'Unconfirmed'),
      ({ amount }) => amount,
    )
    const booked = sumOf(own, moneyOf) - unclear
    if (paid !== booked && !(paid > booked && paid <= booked + unclear))
      wrongs.push(
        `${paid > booked ? 'MONEY LOST' : 'MONEY INVENTED'}: ${name} paid ${money(paid)}, booked are ${money(booked)}.`,
      )

    const sold = countUnits(own.filter(isSale).flatMap(({ lines }) => lines))[dish] ?? 0
    let possible = [sure]
    for (const requests of mayBeSold)
      possible = possible.flatMap((count) => [0, ...requests].map((more) => count + more))
    if (!possible.includes(sold))
      wrongs.push(
        `WRONG GOODS: ${name} was sold ${sold} ${dish}, and not ${[...new Set(possible)].join(' or ')}.`,
      )
    if (own.length > 0 && own.every(({ status }) => status === 'Paid Twice'))
      wrongs.push(`NOT PAID TWICE: ${name} has no other payment.`)
  }

  for (const payment of payments) {
    const { customerId, amount, discount, lines, status } = payment
    if (!guests.some((guest) => guest.customerId === customerId))
      wrongs.push(`UNKNOWN PAYMENT: ${money(amount)}.`)
    const cost = sumOf(lines, ({ total, addedTax }) => total + addedTax) - discount
    if (status === 'completed' && cost !== amount)
      wrongs.push(
        `WRONG LINES: ${money(cost)} in place of ${money(amount)}, of ${JSON.stringify({ lines, discount })}.`,
      )
    if (status === 'completed') wrongs.push(...auditReceipt(payment))
  }
  const counted = sumOf(payments.filter(isSale), moneyOf)
  if (counted !== received) wrongs.push(`WRONG REPORT: ${money(received)} in place of ${money(counted)}.`)

  const sold = countUnits(payments.filter(isSale).flatMap(({ lines }) => lines))
  for (const [place, gone] of Object.entries(goneFromStock))
    if (list(gone) !== list(sold))
      wrongs.push(`WRONG STOCK: ${list(gone)} are gone on ${place}, ${list(sold)} were sold.`)
  return wrongs
}
