import { printable } from '../printable-text'
import {
  type DepartmentTicketData,
  type DepartmentTicketItem,
  departmentLabelOf,
  itemLabelOf,
} from './department-ticket'
import { LINE_WIDTH, notePieces, ticketTime } from './formats'
import { bigHeading, BLANK, centred, heading, left, toPayload } from './markup'

const DOTS = '.'.repeat(LINE_WIDTH)

const itemLines = (item: DepartmentTicketItem): string[] => [
  itemLabelOf(item),
  ...notePieces(item.note).map((piece) => `  ${piece}`),
  BLANK,
]

/** Plain text, despite its name. */
export const generateHTMLDepartmentTicket = (ticket: DepartmentTicketData): string =>
  toPayload(
    [
      ...(ticket.isUpdate ? ['*** REPRINT ***', BLANK] : []),
      `*** ${departmentLabelOf(ticket)} ***`,
      BLANK,
      ticket.ticketId,
      ticket.ticketName,
      BLANK,
      ticketTime(ticket.dateTime),
      ...(ticket.teamMember ? [ticket.teamMember] : []),
      DOTS,
      BLANK,
      ticket.serviceType,
      BLANK,
      DOTS,
      BLANK,
      ...(ticket.items.length > 0 ? ticket.items.filter(Boolean).flatMap(itemLines) : ['No items found']),
      DOTS,
      BLANK,
      '    Prepare and serve items above',
      '         Kitchen ticket',
      BLANK,
      BLANK,
      BLANK,
    ].map(printable),
  )

function toMarkup(line: string): string {
  const text = line.trim()
  if (!text) return BLANK
  if (text.includes('***') || /^(table|order)\s+\S/i.test(text)) return bigHeading(text)
  if (/^#[A-Z0-9-]+$/.test(text) || /^(dine in|takeaway|delivery)$/i.test(text)) return heading(text)
  if (text.includes('...')) return centred(text)
  if (/^\d+\s*x\s/.test(text)) return `[L]<font size='big'><b>${printable(text)}</b></font>`
  return left(line.startsWith('  ') ? `    ${text}` : text)
}

/** A plain-text ticket as markup, each line styled by what it looks like. */
export const applyThermalFormatting = (ticket: string): string =>
  ticket.split('\n').map(toMarkup).join('\n') + '\n'.repeat(5)

const sampleTicket = (
  fields: Pick<DepartmentTicketData, 'departmentName' | 'serviceType' | 'items' | 'isUpdate'>,
) =>
  generateHTMLDepartmentTicket({
    ticketId: '#LOC001',
    ticketName: 'Table 5',
    dateTime: new Date(),
    teamMember: 'Amina',
    ...fields,
  })

export const testTicketFormatting = (): string =>
  sampleTicket({
    departmentName: 'Bar',
    serviceType: 'Dine in',
    items: [
      { name: 'Mojito', quantity: 2, note: 'No ice, extra mint' },
      { name: 'Lager', quantity: 1 },
      { name: 'Orange Juice', quantity: 1, note: 'No sugar' },
    ],
  })

export const testSimpleTicketFormatting = testTicketFormatting

export const testUpdateTicketFormatting = (): string =>
  sampleTicket({
    departmentName: 'Kitchen',
    serviceType: 'Updated Order',
    items: [{ name: 'Burger', quantity: 1, note: 'No onions' }],
    isUpdate: true,
  })
