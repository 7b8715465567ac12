import { printable } from '../printable-text'
import { align, boldLine, cut, feed, init, largeLine, textSize } from './commands'
import { formatDemoAmount, localeDate, localeTime } from './formats'
import { BLANK, boldLeft, centred, heading, left, toPayload } from './markup'

// Pages for checking a printer by eye, in each language that it may speak.

const WIDTH = 32
const DOUBLE_RULE = '='.repeat(WIDTH)
const RULE = '-'.repeat(WIDTH)

const lines = (...texts: string[]): string => toPayload(texts.map(printable))

const crlfLines = (...texts: string[]): string => texts.map((text) => `${printable(text)}\r\n`).join('')

const blanks = (count: number): string[] => Array<string>(count).fill(BLANK)

const row = (label: string, gap: number, amount: number): string =>
  label + ' '.repeat(gap) + formatDemoAmount(amount)

const section = (title: string, rule = RULE): string => boldLine(title) + lines(rule)

export function generateTestReceipt(name: string, address: string): string {
  const now = new Date()
  return [
    init() + lines(BLANK),
    align('center') + largeLine('*** TEST PRINT ***') + lines(BLANK, DOUBLE_RULE, BLANK),
    align('left') + section('PRINTER INFORMATION:'),
    lines(
      `Name: ${name}`,
      `Address: ${address}`,
      `Date: ${localeDate(now)}`,
      `Time: ${localeTime(now)}`,
      BLANK,
    ),
    section('TEXT FORMATTING TEST:'),
    lines('Normal text - 12345678') + boldLine('Bold text - ABCDEFGH') + lines(BLANK),
    section('ALIGNMENT TEST:'),
    align('left') + lines('Left aligned text'),
    align('center') + lines('Center aligned text'),
    align('right') + lines('Right aligned text'),
    align('left') + lines(BLANK),
    section('SIZE TEST:'),
    textSize(1, 1) + lines('Normal size (1x1)'),
    textSize(2, 1) + lines('Wide (2x1)'),
    textSize(1, 2) + lines('Tall (1x2)'),
    textSize(2, 2) + lines('Large (2x2)'),
    textSize(1, 1) + lines(BLANK),
    section('SAMPLE RECEIPT:', DOUBLE_RULE),
    lines(row('2x Burger', 16, 25.98), row('1x Fries', 17, 4.99), row('1x Coke', 18, 2.99), RULE),
    lines(row('Subtotal:', 15, 33.96), row('Tax (8%):', 15, 2.72), DOUBLE_RULE),
    largeLine(row('TOTAL:', 1, 36.68)) + lines(DOUBLE_RULE, BLANK),
    align('center') + largeLine('SUCCESS!'),
    lines(BLANK, 'If you can read all of the', 'above text clearly,') + boldLine('YOUR PRINTER IS WORKING!'),
    lines(BLANK, DOUBLE_RULE, 'Zolva Point of Sale', 'Printer Test Complete', BLANK),
    feed(3) + cut(),
  ].join('')
}

interface SampleReceipt {
  businessName: string
  receiptNumber: string
  date: Date
  items: { quantity: number; name: string; total: number }[]
  subtotal: number
  tax: number
  total: number
  paymentMethod: string
}

function sampleItem({ quantity, name, total }: SampleReceipt['items'][number]): string {
  const gap = Math.max(1, WIDTH - name.length - formatDemoAmount(total).length)
  return lines(`${quantity}x ${name}`, row('', gap, total))
}

export const generateReceipt = ({ date, ...receipt }: SampleReceipt): string =>
  [
    init() + align('center') + largeLine(printable(receipt.businessName)) + lines(DOUBLE_RULE),
    align('left'),
    lines(
      `Receipt #: ${receipt.receiptNumber}`,
      `Date: ${localeDate(date)} ${localeTime(date)}`,
      DOUBLE_RULE,
    ),
    ...receipt.items.map(sampleItem),
    lines(RULE, row('Subtotal:', 20, receipt.subtotal)),
    receipt.tax ? lines(row('Tax:', 24, receipt.tax)) : '',
    lines(DOUBLE_RULE) + boldLine(row('TOTAL:', 20, receipt.total)),
    lines(DOUBLE_RULE, `Payment: ${receipt.paymentMethod}`, BLANK),
    align('center') + lines('Thank you for your business!'),
    feed(3) + cut(),
  ].join('')

export function generateSimpleTest(name: string, address: string): string {
  const rule = '='.repeat(19)
  return [
    crlfLines(...blanks(2), '*** SIMPLE TEST ***', rule, BLANK),
    crlfLines(`Printer: ${name}`, `Address: ${address}`, `Time: ${localeTime(new Date())}`, BLANK),
    crlfLines('If you can read this,', 'your printer works!', BLANK),
    crlfLines(rule, '1234567890', 'ABCDEFGHIJ', 'abcdefghij', '!@#$%^&*()', rule, ...blanks(5)),
  ].join('')
}

export function generateCPCLTest(name: string, address: string): string {
  const texts = [
    '*** CPCL TEST ***',
    `Printer: ${name}`,
    `Address: ${address}`,
    'If you can read this,',
    'your printer uses CPCL!',
    '1234567890',
    'ABCDEFGHIJ',
  ]
  const placed = texts.map((text, index) => `TEXT 4 0 30 ${40 * (index + 1)} ${text}`)
  return crlfLines('! 0 200 200 400 1', 'PAGE-WIDTH 576', ...placed, 'PRINT')
}

/** Into page mode and out again, then the first code table and character set. */
const RESET_MODES = '\x1bL\x1bS\x1bt\x00\x1bR\x00'

export const generateRawByteTest = (name: string, address: string): string =>
  [
    init().repeat(3) + RESET_MODES,
    crlfLines(...blanks(2), '*** RAW BYTE TEST ***', `Printer: ${name}`, `Address: ${address}`, BLANK),
    crlfLines(
      'If you can read this,',
      'your printer works!',
      BLANK,
      '1234567890',
      'ABCDEFGHIJ',
      ...blanks(3),
    ),
    feed(5) + cut(),
  ].join('')

export const generateThermalPrinterTagTest = (name: string, address: string): string =>
  toPayload([
    heading('*** TEST PRINT ***'),
    centred(DOUBLE_RULE),
    BLANK,
    boldLeft('PRINTER INFORMATION:'),
    ...[RULE, `Name: ${name}`, `Address: ${address}`, `Time: ${localeTime(new Date())}`].map(left),
    BLANK,
    boldLeft('TEXT FORMATTING TEST:'),
    left('Normal text - 12345678'),
    boldLeft('Bold text - ABCDEFGH'),
    BLANK,
    boldLeft('SAMPLE RECEIPT:'),
    ...[DOUBLE_RULE, row('2x Burger', 17, 25.98), row('1x Fries', 19, 4.99), row('1x Coke', 20, 2.99)].map(
      left,
    ),
    ...[RULE, row('Subtotal:', 17, 33.96), row('Tax (8%):', 18, 2.72), DOUBLE_RULE].map(left),
    heading(row('TOTAL:', 1, 36.68)),
    left(DOUBLE_RULE),
    BLANK,
    heading('SUCCESS!'),
    centred('If you can read this clearly,'),
    centred('YOUR PRINTER IS WORKING!'),
    BLANK,
    centred('Zolva Point of Sale'),
    centred('Printer Test Complete'),
    ...blanks(3),
  ])
