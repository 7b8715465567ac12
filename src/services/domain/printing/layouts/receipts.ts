import type { ReceiptData } from '../receipt-data'
import { footerTime, localeDate, localeTime, padLine } from './formats'
import { itemBlock } from './item-block'
import {
  bigHeading,
  BLANK,
  boldLeft,
  centred,
  DOUBLE_RULE,
  heading,
  labelled,
  left,
  type Line,
  priced,
  RULE,
  toPayload,
} from './markup'
import { billTaxRows, onlineOrderTaxRows, receiptTaxRows, sumBlock } from './sum-block'

const storeHead = (data: ReceiptData, title: string): Line[] => [
  heading(data.storeName?.toUpperCase() || 'STORE'),
  centred(DOUBLE_RULE),
  labelled(centred, 'Email', data.contactEmail),
  labelled(centred, 'Phone', data.contactPhone),
  BLANK,
  heading(title),
  centred(DOUBLE_RULE),
]

const numberAndTime = (label: string, { receiptNumber, timestamp }: ReceiptData): Line[] => [
  left(`${label} #: ${receiptNumber}`),
  left(`Date: ${localeDate(timestamp)}`),
  left(`Time: ${localeTime(timestamp)}`),
]

const footer = ({ timestamp, cashier }: ReceiptData, ...references: Line[]): Line[] => [
  centred(RULE),
  BLANK,
  ...references,
  centred(`${footerTime(timestamp)}  ${cashier || ''}`),
  centred(DOUBLE_RULE),
]

const bareNumber = ({ receiptNumber }: ReceiptData): string => receiptNumber.replace(/^#/, '')

export const generateReceiptPayload = (data: ReceiptData): string =>
  toPayload([
    ...storeHead(data, 'SALES RECEIPT'),
    labelled(left, 'Server', data.cashier),
    !!data.cashier && left(RULE),
    ...itemBlock(data.items),
    ...sumBlock(data, 'Discount Total:', receiptTaxRows(data)),
    boldLeft(priced('Total:', data.total)),
    data.unpaidStatus
      ? boldLeft(padLine('Status:', data.unpaidStatus))
      : left(priced(data.paymentMethod || 'Payment', data.total)),
    left(DOUBLE_RULE),
    BLANK,
    heading('Pleasure doing business with you'),
    ...footer(data, centred(data.receiptNumber || 'RECEIPT'), labelled(centred, 'ID', data.transactionId)),
    BLANK,
  ])

export const generateBillPayload = (data: ReceiptData): string =>
  toPayload([
    ...storeHead(data, 'UNPAID BILL'),
    ...numberAndTime('Bill', data),
    labelled(left, 'Server', data.cashier),
    labelled(left, 'Customer', data.customerName),
    BLANK,
    ...itemBlock(data.items, { withModifiers: true }),
    ...sumBlock(data, 'Discount:', billTaxRows(data)),
    boldLeft(priced('TOTAL DUE:', data.total)),
    left(DOUBLE_RULE),
    BLANK,
    heading('THANK YOU'),
    centred('Please settle payment at the counter'),
    ...footer(data, centred(bareNumber(data) || 'BILL')),
    BLANK,
  ])

export function generateOnlineOrderBillPayload(data: ReceiptData): string {
  const isDelivery = data.orderType === 'delivery'
  const type = isDelivery ? 'Delivery' : 'Pickup'
  return toPayload([
    bigHeading('ONLINE ORDER'),
    centred(DOUBLE_RULE),
    labelled(centred, 'Phone', data.contactPhone),
    labelled(centred, 'Email', data.contactEmail),
    isDelivery && labelled(centred, 'Address', data.deliveryAddress),
    BLANK,
    heading(`${type.toUpperCase()} ORDER`),
    centred(DOUBLE_RULE),
    ...numberAndTime('Order', data),
    labelled(left, 'Received by', data.cashier),
    labelled(left, 'Customer', data.customerName),
    left(`Type: ${type}`),
    isDelivery && labelled(left, 'Delivery notes', data.deliveryNotes),
    labelled(left, 'Order notes', data.customerNotes),
    BLANK,
    ...itemBlock(data.items),
    ...sumBlock(data, 'Discount:', onlineOrderTaxRows(data)),
    boldLeft(priced('TOTAL:', data.total)),
    left(DOUBLE_RULE),
    BLANK,
    heading('PREPARE ONLINE ORDER'),
    centred(`${type} order received online`),
    ...footer(data, centred(bareNumber(data) || 'ONLINE')),
    ...Array<Line>(6).fill(BLANK),
  ])
}
