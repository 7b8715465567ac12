import { printable } from '../printable-text'
import { discountLabel, type ReceiptItem, type ReceiptItemModifier } from '../receipt-data'
import { formatPrice } from './formats'
import { boldLeft, clipped, type Columns, left, type Line } from './markup'

const NAME_WIDTH = 30

/** As it follows the name. */
const sizeOf = ({ variationName }: ReceiptItem): string =>
  variationName && !['regular', 'default'].includes(variationName.toLowerCase()) ? ` (${variationName})` : ''

/** A size that does not fit beside the name has a line of its own: the price depends on it. */
function nameLines(item: ReceiptItem, { priced, roomBeside }: Columns): Line[] {
  const name = `${item.quantity || 1}x   ${item.name}`
  const size = sizeOf(item)
  const room = Math.min(NAME_WIDTH, roomBeside(item.total))
  const isInOne = !size || printable(name + size).length <= room
  return [
    boldLeft(priced(clipped(isInOne ? name + size : name, NAME_WIDTH), item.total)),
    !isInOne && left(`    ${size}`),
  ]
}

function modifierLine({ name, type, quantity, price }: ReceiptItemModifier, { priced }: Columns): Line {
  if (!name) return false
  const count = Number(quantity) > 1 ? `${quantity}x ` : ''
  const text = clipped(`  ${type === 'modifier' ? '-' : '+'} ${count}${name}`, NAME_WIDTH)
  return left(Number(price) > 0 ? priced(text, Number(price)) : text)
}

function itemLines(item: ReceiptItem, columns: Columns, withModifiers: boolean): Line[] {
  const { note, discount = 0, discountName, modifiers = [] } = item
  const quantity = item.quantity || 1
  return [
    ...nameLines(item, columns),
    ...(withModifiers ? modifiers.filter(Boolean).map((modifier) => modifierLine(modifier, columns)) : []),
    !!note && left(`  ${note}`),
    quantity > 1 && left(`    @ ${formatPrice(item.price)} each`),
    // Not in the price column: the line's total is already less by it.
    discount > 0 && left(`    ${discountLabel(discountName)}: -${formatPrice(discount)}`),
  ]
}

export const itemBlock = (items: ReceiptItem[], columns: Columns, { withModifiers = false } = {}): Line[] => [
  boldLeft(columns.pad('Qty  Item Description', 'Price')),
  left(columns.rule),
  ...items.flatMap((item) => itemLines(item, columns, withModifiers)),
  left(columns.rule),
]
