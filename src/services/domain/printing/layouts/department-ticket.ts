import { printable } from '../printable-text'
import { align, boldLine, cut, feed, init, largeLine, textSize } from './commands'
import { LINE_WIDTH, notePieces, ticketTime } from './formats'

export interface DepartmentTicketItem {
  name?: string | null
  quantity?: number | null
  note?: string | null
}

export interface DepartmentTicketData {
  departmentName?: string | null
  ticketId: string
  ticketName: string
  dateTime: Date
  teamMember?: string | null
  /** Such as "Dine in" or "Takeaway". */
  serviceType: string
  items: readonly DepartmentTicketItem[]
  isUpdate?: boolean
}

export const departmentLabelOf = ({ departmentName }: DepartmentTicketData): string =>
  departmentName && departmentName !== 'General' ? departmentName : 'Kitchen'

export const itemLabelOf = ({ quantity, name }: DepartmentTicketItem): string =>
  printable(`${quantity || 1} x ${name || 'Unknown Item'}`)

const banner = (text: string): string => `${align('center')}${largeLine(`*** ${printable(text)} ***`)}\n`

const itemText = (item: DepartmentTicketItem): string =>
  [largeLine(itemLabelOf(item)), ...notePieces(item.note).map((piece) => `   ( ${piece} )\n`), '\n'].join('')

export function generateTicketPayload(ticket: DepartmentTicketData, width = LINE_WIDTH): string {
  const dots = '.'.repeat(Math.min(40, width))
  return [
    `${init()}\n`,
    ticket.isUpdate ? banner('REPRINT') : '',
    banner(departmentLabelOf(ticket).toUpperCase()),
    boldLine(printable(ticket.ticketId)),
    `${textSize(2, 1)}${printable(ticket.ticketName)}\n${textSize(1, 1)}\n`,
    `${align('left')}${ticketTime(ticket.dateTime)}\n`,
    ticket.teamMember ? `${printable(ticket.teamMember)}\n` : '',
    `${align('center')}${dots}\n\n${boldLine(printable(ticket.serviceType))}\n${dots}\n\n${align('left')}`,
    ticket.items.map(itemText).join('') || 'No items found\n',
    `${align('center')}${dots}\n\nPrepare and serve items above\nKitchen ticket\n\n\n`,
    feed(3) + cut(),
  ].join('')
}
