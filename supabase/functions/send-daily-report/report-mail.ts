/*
 * Turns the figures of a sales report into the subject, plain text and HTML of a mail. The same
 * pairs of label and value feed both tables, so the two forms show the same figures. Escaping
 * happens only while HTML is built, so a name stays readable in the subject and the plain text.
 * The recipient is left to the caller.
 */
import type { Mail } from '../_shared/environment.ts'

/** The part of "get_unified_sales_report" that the mail shows. */
export interface SalesReport {
  net_sales: number
  gross_sales: number
  discounts: number
  tax_collected: number
  cogs: number
  transaction_count: number
  payment_channels: { name: string; netSales: number }[] | null
}

const money = (amount: number) =>
  Number(amount).toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

/**
 * Writes a character as its numeric reference, such as code 60 for a less-than sign. Without this,
 * a business or channel name could change the markup.
 */
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)

type Line = [label: string, value: string]

const textTable = (lines: Line[]) => lines.map(([label, value]) => `${label}: ${value}`).join('\n')

const htmlTable = (lines: Line[]) =>
  `<table style="width: 100%; border-collapse: collapse;">${lines
    .map(
      ([label, value]) =>
        `<tr><td style="padding: 6px 0;">${escapeHtml(label)}</td>` +
        `<td style="padding: 6px 0; text-align: right;">${escapeHtml(value)}</td></tr>`,
    )
    .join('')}</table>`

export function composeReportMail(
  day: string,
  businessName: string | null,
  report: SalesReport,
): Omit<Mail, 'to'> {
  const title = businessName ? `${businessName}: sales on ${day}` : `Sales on ${day}`
  const figures: Line[] = [
    ['Sales', String(report.transaction_count)],
    ['Gross sales', money(report.gross_sales)],
    ['Discounts', money(report.discounts)],
    ['Net sales', money(report.net_sales)],
    ['Tax collected', money(report.tax_collected)],
    ['Cost of goods', money(report.cogs)],
  ]
  // Null counts as no channels, and then the Payments heading is left out of both forms.
  const channels = (report.payment_channels ?? []).map(({ name, netSales }): Line => [name, money(netSales)])
  const hasChannels = channels.length > 0
  return {
    subject: title,
    text: [title, textTable(figures), ...(hasChannels ? [`Payments\n${textTable(channels)}`] : [])].join(
      '\n\n',
    ),
    html:
      `<div style="font-family: Arial, sans-serif; max-width: 600px; margin: 0 auto; padding: 20px;">` +
      `<h1 style="font-size: 20px;">${escapeHtml(title)}</h1>${htmlTable(figures)}` +
      `${hasChannels ? `<h2 style="font-size: 16px;">Payments</h2>${htmlTable(channels)}` : ''}</div>`,
  }
}
