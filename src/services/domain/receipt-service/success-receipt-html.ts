import { grossAmountOf, unitPriceOf } from '@/services/domain/cart/cart-line'
import { addressOf } from '@/services/domain/receipt-service/receipt-data'
import type { CartLine } from '@/types/cart'
import type { BusinessProfile } from '@/types/profile'

import { centred, plain, receiptDate, row, rule } from './html-rows'
import { receiptSumsOf } from './receipt-sums'

export interface SuccessReceipt {
  business: BusinessProfile | null
  reference: string
  /** When it is printed. */
  now: Date
  customerName?: string
  customerPhone?: string
  cartItems: CartLine[]
  amount: number
  /** Of the whole cart. */
  discount?: number
  paymentType: string
  paymentMethod: string
  change: number
  /** Who took the payment. */
  serverName: string
}

type FormatMoney = (amount: number) => string

const STYLE = `
  @page { size: 80mm auto; margin: 0 }
  body { box-sizing: border-box; width: 72mm; margin: 0 auto; padding: 4mm 0; background: #fff; color: #000;
    font: 12px/1.35 "Courier New", monospace; overflow-wrap: anywhere }
  .centred { text-align: center }
  .bold, .line span:last-child { font-weight: bold }
  .large { font-size: 14px }
  .small { font-size: 10px }
  .row { display: flex; justify-content: space-between; gap: 8px }
  .row span:last-child { flex: none; max-width: 75%; text-align: right }
  .rule { overflow: hidden; white-space: nowrap }
`

function lineRows(line: CartLine, formatMoney: FormatMoney): string[] {
  const { name = 'Unknown Item', variationName, quantity, totalPrice = grossAmountOf(line) } = line
  return [
    plain(variationName ? `${name} (${variationName})` : name, 'bold'),
    row(`${quantity} x ${formatMoney(unitPriceOf(line))}`, formatMoney(totalPrice), 'line small'),
  ]
}

function sumRows({ cartItems, amount, discount: given }: SuccessReceipt, formatMoney: FormatMoney): string[] {
  if (cartItems.length === 0) return []
  const { subtotal, discount, addedTaxes } = receiptSumsOf(cartItems, amount, given)
  return [
    row('SUBTOTAL:', formatMoney(subtotal)),
    discount > 0 ? row('DISCOUNT:', `-${formatMoney(discount)}`) : '',
    ...addedTaxes.map((tax) => row(`${tax.name.toUpperCase()}:`, formatMoney(tax.amount))),
  ]
}

function changeRows({ amount, change }: SuccessReceipt, formatMoney: FormatMoney): string[] {
  if (change <= 0) return []
  return [row('Cash Tendered:', formatMoney(amount + change)), row('Change Given:', formatMoney(change))]
}

/** The sale as a page for an 80 mm roll. */
export function buildSuccessReceiptHtml(receipt: SuccessReceipt, formatMoney: FormatMoney): string {
  const { business, reference, now, customerName, customerPhone, cartItems, amount } = receipt
  const parts = [
    centred((business?.business_name || 'Your Business').toUpperCase(), 'bold large'),
    centred(business?.username || 'Business Owner'),
    centred(addressOf(business) || 'Business Address'),
    business?.mobile_number ? centred(`Tel: ${business.mobile_number}`) : '',
    rule('='),
    centred(`RECEIPT #${reference.slice(0, 32).slice(-8).toUpperCase()}`),
    centred(receiptDate(now), 'small'),
    ...(customerName
      ? [plain(`Customer: ${customerName}`), customerPhone ? plain(`Phone: ${customerPhone}`, 'small') : '']
      : []),
    rule('-'),
    row('ITEM', 'TOTAL', 'bold'),
    rule('.'),
    ...(cartItems.length > 0
      ? cartItems.flatMap((line) => lineRows(line, formatMoney))
      : [
          plain(receipt.paymentType, 'bold'),
          row(`1 x ${formatMoney(amount)}`, formatMoney(amount), 'line small'),
        ]),
    rule('-'),
    ...sumRows(receipt, formatMoney),
    rule('='),
    row('TOTAL:', formatMoney(amount), 'bold large'),
    rule('='),
    receipt.serverName ? row('Server:', receipt.serverName) : '',
    row('Payment Method:', receipt.paymentMethod),
    ...changeRows(receipt, formatMoney),
    row('Ref:', reference, 'small'),
    rule('-'),
    centred('THANK YOU FOR YOUR BUSINESS!', 'bold'),
    centred('Please keep this receipt'),
    centred('Visit us again soon'),
    centred('Powered by Dunox POS', 'small'),
  ]
  return `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>POS Receipt</title><style>${STYLE}</style></head>
<body>
${parts.filter(Boolean).join('\n')}
</body>
</html>`
}
