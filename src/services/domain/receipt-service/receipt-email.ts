import { format } from 'date-fns/format'

import { settings } from '@/constants/settings'
import { findSignedInUser } from '@/services/platform/sending'
import { supabase } from '@/services/platform/supabase'
import { formatCurrency } from '@/store/format-currency'
import { escapeHtml } from '@/utils/html'
import { maskPhone } from '@/utils/mask-phone'

/** One payment of a mailed receipt. */
export interface ReceiptEntry {
  reference: string
  date: Date
  amount: number
  /** The payer's number. */
  recipient: string
  provider: string
}

const TITLE = 'Payment Receipt'
const GIVE_UP_MS = 20_000

const dayOf = ({ date }: ReceiptEntry) => format(date, 'dd-MM-yyyy')

const footerLines = () =>
  ['Pleasure doing business with you', 'Dunox', settings.supportEmail, settings.supportPhone].filter(Boolean)

// Mail programs drop style sheets, so each element carries its own look.

const entryRow = (entry: ReceiptEntry) => `<tr style="border-bottom: 1px solid #eee">
  <td style="padding: 12px 0">
    <div style="color: #666">${escapeHtml(entry.provider)}</div>
    <div>${escapeHtml(maskPhone(entry.recipient))}</div>
  </td>
  <td style="padding: 12px 0; text-align: right">
    <div>${escapeHtml(formatCurrency(entry.amount))}</div>
    <div style="font-size: 12px; color: #666">${dayOf(entry)}</div>
  </td>
</tr>`

const toHtml = (entries: readonly ReceiptEntry[], total: number) => `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>${TITLE}</title></head>
<body style="font-family: Arial, sans-serif; line-height: 1.6; color: #333">
<div style="max-width: 600px; margin: 0 auto">
  <div style="padding: 20px; background: #2A9D8F; color: #fff; text-align: center"><h1 style="margin: 0">${TITLE}</h1></div>
  <div style="margin: 20px 0; font-size: 32px; font-weight: bold; text-align: center">${escapeHtml(formatCurrency(total))}</div>
  <table style="width: 100%; border-collapse: collapse">${entries.map(entryRow).join('')}</table>
  <div style="margin-top: 24px; color: #666; text-align: center">
    ${footerLines()
      .map((line) => `<div>${escapeHtml(line)}</div>`)
      .join('')}
  </div>
</div>
</body>
</html>`

function toText(entries: readonly ReceiptEntry[], total: number): string {
  const rows = entries.map((entry) =>
    [entry.provider, maskPhone(entry.recipient), formatCurrency(entry.amount), dayOf(entry)].join('  '),
  )
  return [TITLE, formatCurrency(total), '', ...rows, '', ...footerLines()].join('\n')
}

/** Throws unless the mail has left. */
export async function sendReceiptEmail(
  to: string,
  entries: readonly ReceiptEntry[],
  total: number,
): Promise<void> {
  try {
    const userId = await findSignedInUser()
    const body = { to, userId, subject: TITLE, html: toHtml(entries, total), text: toText(entries, total) }
    const { error } = await supabase.functions.invoke('send-email', { body, timeout: GIVE_UP_MS })
    if (error) throw error
  } catch (error) {
    console.error('Error sending receipt email:', error)
    throw error
  }
}
