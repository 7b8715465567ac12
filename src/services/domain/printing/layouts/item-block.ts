import { discountLabel, type ReceiptItem, type ReceiptItemModifier } from '../receipt-data'
import { formatPrice } from './formats'
import { boldLeft, clipped, type Columns, left, type Line } from './markup'

const NAME_WIDTH = 30

const sizeOf = ({ variationName }: ReceiptItem): string | undefined =>
  variationName && !['regular', 'default'].includes(variationName.toLowerCase()) ? variationName : undefined

/** A size that does not fit beside the name has a line of its own: the price depends on it. */
function nameLines(item: ReceiptItem, { priced }: Columns): Line[] {
  const size = sizeOf(item)
  const row = (text: string) =>
    boldLeft(priced(clipped(`${item.quantity || 1}x   ${text}`, NAME_WIDTH), item.total))
  if (!size) return [row(item.name)]
  const inOne = row(`${item.name} (${size})`)
  return inOne.includes(`(${clipped(size, NAME_WIDTH)})`) ? [inOne] : [row(item.name), left(`     (${size})`)]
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
