import type { ReceiptData } from '../receipt-data'
import { footerTime, formatPrice, LINE_WIDTH, localeDate, localeTime } from './formats'
import { itemBlock } from './item-block'
import {
  bigHeading,
  BLANK,
  boldLeft,
  centred,
  type Columns,
  columnsOf,
  heading,
  labelled,
  left,
  type Line,
  toPayload,
} from './markup'
import { billTaxRows, onlineOrderTaxRows, receiptTaxRows, sumBlock } from './sum-block'

const storeHead = (data: ReceiptData, { doubleRule }: Columns, title: string): Line[] => [
  heading(data.storeName?.toUpperCase() || 'STORE'),
  centred(doubleRule),
  labelled(centred, 'Email', data.contactEmail),
  labelled(centred, 'Phone', data.contactPhone),
  BLANK,
  heading(title),
  centred(doubleRule),
]

const numberAndTime = (label: string, { receiptNumber, timestamp }: ReceiptData): Line[] => [
  left(`${label} #: ${receiptNumber}`),
  left(`Date: ${localeDate(timestamp)}`),
  left(`Time: ${localeTime(timestamp)}`),
]

const footer = (
  { timestamp, cashier }: ReceiptData,
  { rule, doubleRule }: Columns,
  ...references: Line[]
): Line[] => [
  centred(rule),
  BLANK,
  ...references,
  centred(`${footerTime(timestamp)}  ${cashier || ''}`),
  centred(doubleRule),
]

const bareNumber = ({ receiptNumber }: ReceiptData): string => receiptNumber.replace(/^#/, '')

function paymentRows(data: ReceiptData, { pad, priced }: Columns): Line[] {
  const { total, paidParts = [], unpaidStatus } = data
  if (unpaidStatus) return [boldLeft(pad('Status:', unpaidStatus))]
  const payments =
    paidParts.length > 0 ? paidParts : [{ method: data.paymentMethod || 'Payment', amount: total }]
  return payments.map(({ method, amount }) => left(priced(method, amount)))
}

export function generateReceiptPayload(data: ReceiptData, width = LINE_WIDTH): string {
  const columns = columnsOf(width)
  return toPayload(
    [
      ...storeHead(data, columns, 'SALES RECEIPT'),
      labelled(left, 'Server', data.cashier),
      !!data.cashier && left(columns.rule),
      ...itemBlock(data.items, columns),
      ...sumBlock(data, columns, 'Discount Total:', receiptTaxRows(data)),
      boldLeft(columns.priced('Total:', data.total)),
      ...paymentRows(data, columns),
      left(columns.doubleRule),
      BLANK,
      heading('Pleasure doing business with you'),
      ...footer(
        data,
        columns,
        centred(data.receiptNumber || 'RECEIPT'),
        labelled(centred, 'ID', data.transactionId),
      ),
      BLANK,
    ],
    width,
  )
}

export function generateBillPayload(data: ReceiptData, width = LINE_WIDTH): string {
  const columns = columnsOf(width)
  const { total, paidParts = [] } = data
  return toPayload(
    [
      ...storeHead(data, columns, 'UNPAID BILL'),
      ...numberAndTime('Bill', data),
      labelled(left, 'Server', data.cashier),
      labelled(left, 'Customer', data.customerName),
      BLANK,
      ...itemBlock(data.items, columns, { withModifiers: true }),
      ...sumBlock(data, columns, 'Discount:', billTaxRows(data)),
      ...paidParts.map(({ method, amount }) => left(columns.pad(`${method}:`, `-${formatPrice(amount)}`))),
      boldLeft(
        columns.priced(
          'TOTAL DUE:',
          paidParts.reduce((due, { amount }) => due - amount, total),
        ),
      ),
      left(columns.doubleRule),
      BLANK,
      heading('THANK YOU'),
      centred('Please settle payment at the counter'),
      ...footer(data, columns, centred(bareNumber(data) || 'BILL')),
      BLANK,
    ],
    width,
  )
}

export function generateOnlineOrderBillPayload(data: ReceiptData, width = LINE_WIDTH): string {
  const columns = columnsOf(width)
  const isDelivery = data.orderType === 'delivery'
  const type = isDelivery ? 'Delivery' : 'Pickup'
  return toPayload(
    [
      bigHeading('ONLINE ORDER'),
      centred(columns.doubleRule),
      labelled(centred, 'Phone', data.contactPhone),
      labelled(centred, 'Email', data.contactEmail),
      isDelivery && labelled(centred, 'Address', data.deliveryAddress),
      BLANK,
      heading(`${type.toUpperCase()} ORDER`),
      centred(columns.doubleRule),
      ...numberAndTime('Order', data),
      labelled(left, 'Received by', data.cashier),
      labelled(left, 'Customer', data.customerName),
      left(`Type: ${type}`),
      isDelivery && labelled(left, 'Delivery notes', data.deliveryNotes),
      labelled(left, 'Order notes', data.customerNotes),
      BLANK,
      ...itemBlock(data.items, columns),
      ...sumBlock(data, columns, 'Discount:', onlineOrderTaxRows(data)),
      boldLeft(columns.priced('TOTAL:', data.total)),
      !!data.unpaidStatus && boldLeft(data.unpaidStatus),
      left(columns.doubleRule),
      BLANK,
      heading('PREPARE ONLINE ORDER'),
      centred(`${type} order received online`),
      ...footer(data, columns, centred(bareNumber(data) || 'ONLINE')),
      ...Array<Line>(6).fill(BLANK),
    ],
    width,
  )
}
