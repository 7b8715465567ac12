import { discountLabel, isRounding } from '@/services/domain/printing/receipt-data'
import { useAppStore } from '@/store/useAppStore'
import { escapeHtml } from '@/utils/html'
import { DEFAULT_CURRENCY_CODE, DEFAULT_CURRENCY_SYMBOL } from '@/utils/money'
import { numberFormat } from '@/utils/number-format'

import { centred, plain, receiptDate, row, rule } from './html-rows'
import type { HtmlReceiptData, HtmlReceiptItem } from './receipt-data'
import { receiptNumberOf } from './receipt-number'

/** A piece of a page, or what a condition leaves of it. */
type Piece = string | false | undefined

const join = (pieces: Piece[]) => pieces.filter(Boolean).join('\n')

const block = (pieces: Piece[], look = '') => `<div class="block ${look}">\n${join(pieces)}\n</div>`

/** With the decimals that are customary for the currency. */
function money(amount: number): string {
  const { currencyCode, currencySymbol } = useAppStore.getState()
  try {
    return numberFormat({ style: 'currency', currency: currencyCode || DEFAULT_CURRENCY_CODE }).format(amount)
  } catch {
    return (currencySymbol || DEFAULT_CURRENCY_SYMBOL) + numberFormat().format(amount)
  }
}

const deduction = (amount: number) => `-${money(amount)}`

const styleOf = ({ gap, lineHeight }: { gap: number; lineHeight: number }) => `
  @page { size: 80mm auto; margin: 0 }
  body { box-sizing: border-box; width: 72mm; margin: 0 auto; padding: ${gap}px; background: #fff; color: #000;
    font: 12px/${lineHeight} "Courier New", monospace; overflow-wrap: anywhere }
  .block { margin: ${gap}px 0 }
  .centred { text-align: center }
  .bold, .line span:last-child { font-weight: bold }
  .large { font-size: 14px }
  .small { font-size: 10px }
  .grey { color: #666 }
  .row { display: flex; justify-content: space-between; align-items: flex-start; gap: 8px }
  .row span:last-child { flex: none; max-width: 75%; text-align: right }
  .rule { overflow: hidden; white-space: nowrap; text-align: center }
  .header { padding-bottom: ${gap}px; border-bottom: 2px solid #000 }
  .boxed { padding: 6px 0; border-top: 2px solid #000; border-bottom: 2px solid #000 }
  .dashed { padding-top: ${gap}px; border-top: 1px dashed #000 }
  .maker { margin-top: 8px; padding-top: 6px; border-top: 1px solid #ccc }
  .badge { display: inline-block; margin-top: 6px; padding: 2px 8px; border-radius: 4px; color: #fff; font-size: 10px }
  @media print {
    * { background: transparent !important; color: #000 !important;
      -webkit-print-color-adjust: exact; print-color-adjust: exact }
    .badge { background: #333 !important; color: #fff !important }
  }
`

const page = (title: string, style: string, pieces: Piece[]) => `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>${style}</style></head>
<body>
${join(pieces)}
</body>
</html>`

const numberAndDate = ({ paymentReference, createdAt }: HtmlReceiptData) => [
  centred(`RECEIPT #${receiptNumberOf(paymentReference)}`, 'bold'),
  centred(receiptDate(new Date(createdAt)), 'small'),
]

const nameOf = ({ name, variationName }: HtmlReceiptItem) =>
  variationName ? `${name} (${variationName})` : name

const INDENT = '\u00a0\u00a0'

const extraRows = ({ modifiers, note }: HtmlReceiptItem, look: string): Piece[] => [
  ...modifiers.map(({ name, price, type, quantity }) => {
    const count = quantity ? `${quantity}x ` : ''
    const label = `${INDENT}${type === 'modifier' ? '' : '+ '}${count}${name}`
    return row(label, price === 0 ? '' : money(price), look)
  }),
  note && plain(INDENT + note, look),
]

const discountRow = ({ discountAmount, discountName }: HtmlReceiptItem): Piece =>
  discountAmount > 0 && row(discountLabel(discountName), deduction(discountAmount), 'small grey')

function takenOffRow(
  { discount, total, paymentMethod }: HtmlReceiptData,
  label: string,
  look: string,
): Piece {
  const title = isRounding(discount, total, paymentMethod) ? 'Rounding:' : label
  return discount > 0 && row(title, deduction(discount), look)
}

const namedDiscountRow = ({ namedDiscount }: HtmlReceiptData): Piece =>
  namedDiscount && row(discountLabel(namedDiscount.name), deduction(namedDiscount.amount), 'small grey')

const partRows = ({ paidParts = [] }: HtmlReceiptData): Piece[] =>
  paidParts.map(({ method, amount }) => row(`${method}:`, money(amount)))

const changeRows = ({ total, changeAmount }: HtmlReceiptData, tendered: string): Piece[] =>
  changeAmount > 0
    ? [row(tendered, money(total + changeAmount)), row('Change Given:', money(changeAmount), 'bold')]
    : []

const taxRows = ({ taxes }: HtmlReceiptData, look: string): Piece[] =>
  taxes.map(({ name, amount, isAdded }) =>
    row(`${name}${isAdded ? '' : ' (Inclusive)'}:`, money(amount), look),
  )

const plainLine = (item: HtmlReceiptItem, discount?: Piece) =>
  block([
    plain(nameOf(item), 'bold'),
    row(`${item.quantity} x ${money(item.unitPrice)}`, money(item.totalPrice), 'line small'),
    ...extraRows(item, 'small'),
    discount,
  ])

function plainPage(receipt: HtmlReceiptData, lines: Piece[]): string {
  const { businessPhone, customerName, customerPhone, cashierName, items, unpaidStatus } = receipt
  return page('POS Receipt', styleOf({ gap: 8, lineHeight: 1.2 }), [
    block([
      centred(receipt.businessName.toUpperCase(), 'bold large'),
      centred(receipt.businessOwner),
      centred(receipt.businessAddress),
      businessPhone && centred(`Tel: ${businessPhone}`),
    ]),
    rule('='),
    block([
      ...numberAndDate(receipt),
      customerName && centred(`Customer: ${customerName}`),
      customerName && customerPhone && centred(`Phone: ${customerPhone}`, 'small'),
    ]),
    rule('-'),
    row('ITEM', 'TOTAL', 'bold'),
    rule('.'),
    ...lines,
    rule('-'),
    items.length > 0 &&
      block([
        row('SUBTOTAL:', money(receipt.subtotal), 'bold'),
        takenOffRow(receipt, 'DISCOUNT:', 'bold'),
        namedDiscountRow(receipt),
        ...taxRows(receipt, 'bold'),
      ]),
    rule('='),
    row('TOTAL:', money(receipt.total), 'bold large'),
    unpaidStatus && row('Status:', unpaidStatus, 'bold large'),
    rule('='),
    block([
      cashierName && row('Server:', cashierName),
      row('Payment Method:', receipt.paymentMethod, 'bold'),
      ...partRows(receipt),
      ...changeRows(receipt, 'Cash Tendered:'),
      row('Ref:', receipt.paymentReference, 'small'),
    ]),
    rule('-'),
    block([
      centred('THANK YOU FOR YOUR BUSINESS!', 'bold'),
      centred('Please keep this receipt', 'small'),
      centred('Visit us again soon', 'small'),
      centred('Powered by Dunox POS', 'small'),
    ]),
  ])
}

export const generateReceiptHTML = (receipt: HtmlReceiptData): string =>
  plainPage(
    receipt,
    receipt.items.map((item) => plainLine(item)),
  )

/** For a customer who wants the page in place of the paper. */
export function buildSuccessReceiptHtml(receipt: HtmlReceiptData): string {
  const { items, paymentType, total } = receipt
  const payment = [plain(paymentType, 'bold'), row(`1 x ${money(total)}`, money(total), 'line small')]
  return plainPage(
    receipt,
    items.length > 0 ? items.map((item) => plainLine(item, discountRow(item))) : payment,
  )
}

/** The first that fits counts. */
const BADGES = [
  { fits: /mpesa|vodacom/i, name: 'M-Pesa', color: '#00A651' },
  { fits: /airtel/i, name: 'Airtel Money', color: '#ED1C24' },
  { fits: /tigo/i, name: 'Tigo Pesa', color: '#0066CC' },
  { fits: /halotel/i, name: 'Halotel', color: '#FF6B35' },
  { fits: /card|visa/i, name: 'Card Payment', color: '#1565C0' },
  { fits: /cash/i, name: 'Cash', color: '#2E7D32' },
]

const badgeOf = (method: string) =>
  BADGES.find(({ fits }) => fits.test(method)) ?? { name: method, color: '#666666' }

const enhancedLine = (item: HtmlReceiptItem) =>
  block([
    plain(nameOf(item), 'bold small'),
    row(`${item.quantity} × ${money(item.unitPrice)}`, money(item.totalPrice), 'line small'),
    ...extraRows(item, 'small grey'),
    discountRow(item),
  ])

const person = (heading: string, name?: string, detail?: string) =>
  name && block([plain(heading, 'bold'), plain(name), detail && plain(detail, 'small')])

export function generateEnhancedReceiptHTML(receipt: HtmlReceiptData): string {
  const { paymentReference, businessPhone, customerPhone, items, total, unpaidStatus } = receipt
  const { name: method, color } = badgeOf(receipt.paymentMethod)
  const header = [
    centred(receipt.businessName.toUpperCase(), 'bold large'),
    centred(`${receipt.businessOwner} - Owner`),
    centred(receipt.businessType, 'small'),
    centred(receipt.businessAddress, 'small'),
    businessPhone && centred(`Tel: ${businessPhone}`, 'small'),
  ]
  const badge = `<span class="badge" style="background: ${color}">${escapeHtml(method.toUpperCase())}</span>`
  const details = [
    plain('PAYMENT DETAILS', 'bold'),
    row('Method:', method),
    ...partRows(receipt),
    ...changeRows(receipt, 'Cash Received:'),
    row('Reference:', paymentReference),
  ]
  const footer = [
    centred('THANK YOU FOR YOUR BUSINESS!', 'bold'),
    centred('Keep this receipt for your records', 'small'),
    centred('Visit us again soon', 'small'),
    centred('Powered by Dunox POS System', 'small maker'),
  ]
  return page(`POS Receipt - ${paymentReference}`, styleOf({ gap: 10, lineHeight: 1.3 }), [
    block(header, 'header'),
    block([...numberAndDate(receipt), badge], 'centred'),
    person('CUSTOMER INFORMATION', receipt.customerName, customerPhone && `Phone: ${customerPhone}`),
    person('SERVED BY', receipt.cashierName, receipt.cashierRole),
    rule('.'),
    row('ITEM', 'AMOUNT', 'bold'),
    rule('.'),
    ...(items.length > 0 ? items.map(enhancedLine) : [row('Sale', money(total), 'bold')]),
    rule('.'),
    items.length > 0 &&
      block([
        row('Subtotal:', money(receipt.subtotal), 'bold'),
        takenOffRow(receipt, 'Total Discount:', 'bold grey'),
        namedDiscountRow(receipt),
        ...taxRows(receipt, 'bold grey'),
      ]),
    block(
      [
        row(unpaidStatus ? 'TOTAL' : 'TOTAL PAID', money(total), 'bold large'),
        unpaidStatus && row('Status:', unpaidStatus, 'bold large'),
      ],
      'boxed',
    ),
    block(details, 'small'),
    block(footer, 'dashed'),
  ])
}
