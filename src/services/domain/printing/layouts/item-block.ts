import type { ReceiptItem, ReceiptItemModifier } from '../receipt-data'
import { formatPrice, LINE_WIDTH, padLine } from './formats'
import { boldLeft, clipped, left, type Line, priced, RULE } from './markup'

const NAME_WIDTH = 30

/** The name gives way to a long amount, so that the row stays one line. */
const pricedName = (name: string, amount: number): string =>
  priced(clipped(name, Math.min(NAME_WIDTH, LINE_WIDTH - formatPrice(amount).length - 1)), amount)

const displayName = ({ name, variationName }: ReceiptItem): string =>
  variationName && !['regular', 'default'].includes(variationName.toLowerCase())
    ? `${name} (${variationName})`
    : name

function modifierLine({ name, type, quantity, price }: ReceiptItemModifier): Line {
  if (!name) return false
  const count = Number(quantity) > 1 ? `${quantity}x ` : ''
  const text = clipped(`  ${type === 'modifier' ? '-' : '+'} ${count}${name}`, NAME_WIDTH)
  return left(Number(price) > 0 ? pricedName(text, Number(price)) : text)
}

function itemLines(item: ReceiptItem, withModifiers: boolean): Line[] {
  const { note, discount = 0, modifiers = [] } = item
  const quantity = item.quantity || 1
  return [
    boldLeft(pricedName(`${quantity}x   ${displayName(item)}`, item.total)),
    ...(withModifiers ? modifiers.filter(Boolean).map(modifierLine) : []),
    !!note && left(`  ${note}`),
    quantity > 1 && left(`    @ ${formatPrice(item.price)} each`),
    // Kept out of the price column: the line's total is already less by it.
    discount > 0 && left(`    Discount: -${formatPrice(discount)}`),
  ]
}

export const itemBlock = (items: ReceiptItem[], { withModifiers = false } = {}): Line[] => [
  boldLeft(padLine('Qty  Item Description', 'Price')),
  left(RULE),
  ...items.flatMap((item) => itemLines(item, withModifiers)),
  left(RULE),
]
