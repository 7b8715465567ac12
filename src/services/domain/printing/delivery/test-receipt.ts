import { printable } from '../printable-text'

const RULE = `[C]${'='.repeat(37)}`

export const generateTestReceipt = (name: string, address: string, now = new Date()): string =>
  [
    '[C]<b>TEST RECEIPT</b>',
    RULE,
    `[L]Printer: ${printable(name)}`,
    `[L]Address: ${printable(address)}`,
    `[L]Time: ${printable(now.toLocaleString())}`,
    RULE,
    '[C]This is a test print to verify',
    '[C]your thermal printer connection.',
    '',
    '[C]<b>If you can read this clearly,</b>',
    '[C]<b>your printer is working!</b>',
    RULE,
    '[C]Thank you for testing',
    RULE,
    '\n\n',
  ].join('\n')
