import { formatTicketCodeForDisplay } from '@/services/domain/ticket-service/ticket-code'
import { backendNow } from '@/services/platform/backend-clock'

import { KITCHEN_COMMANDS } from '../layouts/commands'
import { LINE_WIDTH, notePieces, ticketTime } from '../layouts/formats'
import { printable } from '../printable-text'
import type { DepartmentPrintGroup, KitchenPrintLine } from './lines'

export interface KitchenTicketMeta {
  ticketId: string
  ticketCode?: string | null
  ticketName: string
  teamMemberName?: string | null
  /** Set by the print operation. */
  isUpdate?: boolean
  /** Now, when missing. */
  date?: Date | null
}

const { INIT, ALIGN_CENTER, BOLD_ON, SIZE_DOUBLE, SIZE_WIDE, COLOR_RED, PARTIAL_CUT } = KITCHEN_COMMANDS

export function resolveDepartmentLabel(departmentName: string): string {
  const name = departmentName.trim()
  return ['', 'uncategorized', 'general'].includes(name.toLowerCase()) ? 'Kitchen' : name
}

function formatTicketDisplayId({ ticketCode, ticketId }: KitchenTicketMeta): string {
  const code = formatTicketCodeForDisplay(ticketCode, ticketId)
  return code.startsWith('#') ? code : `#${code}`
}

const line = (text: string): string => `${printable(text)}\n`

const heading = (text: string, size: string = SIZE_DOUBLE): string =>
  ALIGN_CENTER + BOLD_ON + size + line(text) + INIT

const indented = (texts: string[]): string => texts.map((text) => line(`    ${text}`)).join('')

const itemText = ({ quantity, itemName, modifiers = [], note }: KitchenPrintLine): string =>
  [
    BOLD_ON + SIZE_DOUBLE + line(`${quantity} x ${itemName}`) + INIT,
    modifiers.length > 0 ? `\n${COLOR_RED}${BOLD_ON}${SIZE_DOUBLE}${indented(modifiers)}${INIT}` : '',
    `${indented(notePieces(note))}\n`,
  ].join('')

export const buildEscPosTicket = (
  departmentName: string,
  items: KitchenPrintLine[],
  meta: KitchenTicketMeta,
  withCut: boolean,
  charactersPerLine = LINE_WIDTH,
): string => {
  const dots = '.'.repeat(charactersPerLine)
  return [
    INIT,
    meta.isUpdate ? `${heading('*** REPRINT ***')}\n` : '',
    `${heading(resolveDepartmentLabel(departmentName))}\n`,
    heading(formatTicketDisplayId(meta)),
    `${heading(meta.ticketName ?? '', SIZE_WIDE)}\n`,
    line(ticketTime(meta.date ?? backendNow())),
    meta.teamMemberName ? line(meta.teamMemberName) : '',
    `${ALIGN_CENTER}\n${dots}\n\n${INIT}`,
    ...items.map(itemText),
    `${ALIGN_CENTER}${dots}\n\n\n\n\n`,
    withCut ? PARTIAL_CUT : '',
  ].join('')
}

/** All that one printer gets of a ticket: a slip for each department. */
export function buildJobText(
  groups: DepartmentPrintGroup[],
  meta: KitchenTicketMeta,
  charactersPerLine?: number,
): string {
  const slips = groups.map(({ departmentName, items }, index) =>
    buildEscPosTicket(departmentName, items, meta, index < groups.length - 1, charactersPerLine),
  )
  return `${slips.join('')}\n\n${PARTIAL_CUT}`
}
