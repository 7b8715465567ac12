import { printable } from '../printable-text'

const RULE_LENGTH = 37

export function generateTestReceipt(
  name: string,
  address: string,
  charactersPerLine = RULE_LENGTH,
  now = new Date(),
): string {
  const rule = `[C]${'='.repeat(Math.min(RULE_LENGTH, charactersPerLine))}`
  return [
    '[C]<b>TEST RECEIPT</b>',
    rule,
    `[L]Printer: ${printable(name)}`,
    `[L]Address: ${printable(address)}`,
    `[L]Time: ${printable(now.toLocaleString())}`,
    rule,
    '[C]This is a test print to verify',
    '[C]your thermal printer connection.',
    '',
    '[C]<b>If you can read this clearly,</b>',
    '[C]<b>your printer is working!</b>',
    rule,
    '[C]Thank you for testing',
    rule,
    '\n\n',
  ].join('\n')
}
