import type { Ware } from './orders'

// What the owner's own book says of a month. All amounts are cents, and nothing here is the register's.

export interface SoldLine {
  dish: Ware
  quantity: number
  discount: number
}

export interface Sale {
  date: string
  hour: number
  /** Nobody's is the owner's. */
  member: string | null
  customer: string | null
  lines: SoldLine[]
  /** Off the whole. */
  discount: number
  /** By way of paying. What was given away is "Complimentary". */
  parts: { way: string; amount: number }[]
  /** What a phone could not pay. */
  letGo: number
}

const sumOf = <Row>(rows: readonly Row[], amountOf: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + amountOf(row), 0)

/** Halves go up, also where a fraction cannot be written exactly. */
const whole = (cents: number) => Math.round(Number(cents.toFixed(4)))

const priceOf = ({ dish, quantity, discount }: SoldLine) => Math.round(dish.price * 100) * quantity - discount

/** The price has 18 % of VAT in it; 2.5 % of levy come on top. */
export function billOf({ lines, discount }: Pick<Sale, 'lines' | 'discount'>) {
  const goods = sumOf(lines, priceOf)
  const left = (goods - discount) / goods
  const taxed = (tax: 'VAT' | 'Levy') =>
    left *
    sumOf(
      lines.filter(({ dish }) => dish.taxes.includes(tax)),
      priceOf,
    )
  const levy = whole(taxed('Levy') * 0.025)
  return { goods, levy, vat: whole((taxed('VAT') * 18) / 118), due: goods - discount + levy }
}

/** What a report of these sales has to say. */
export function sumUp(sales: readonly Sale[]) {
  const totals = { gross: 0, net: 0, discounts: 0, complimentary: 0, taxes: 0, cost: 0 }
  const received: Record<string, number> = {}
  const sold: Record<string, number> = {}
  const byMember: Record<string, number> = {}
  const byCustomer: Record<string, number> = {}
  const add = (list: Record<string, number>, name: string, amount: number) =>
    (list[name] = (list[name] ?? 0) + amount)

  for (const { lines, discount, parts, letGo, member, customer } of sales) {
    const { goods, levy, vat, due } = billOf({ lines, discount })
    const paid = due - letGo
    const takenOff = discount + letGo
    const free = sumOf(
      parts.filter(({ way }) => way === 'Complimentary'),
      ({ amount }) => amount,
    )
    const givenAway = whole(((goods - takenOff) * free) / paid)
    const lineDiscounts = sumOf(lines, (line) => line.discount)
    totals.gross += goods + lineDiscounts
    totals.net += goods - takenOff - givenAway
    totals.discounts += lineDiscounts + takenOff + givenAway
    totals.complimentary += free
    totals.taxes += vat + levy - whole(((vat + levy) * free) / paid)
    for (const { way, amount } of parts) add(received, way, way === 'Complimentary' ? 0 : amount)
    for (const { dish, quantity } of lines) {
      totals.cost += dish.cost * quantity
      add(sold, dish.name, quantity)
    }
    add(byMember, member ?? 'Unassigned', paid)
    if (customer) add(byCustomer, customer, paid)
  }
  return { totals, received, sold, byMember, byCustomer }
}
