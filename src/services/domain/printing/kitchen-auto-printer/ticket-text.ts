import { formatTicketCodeForDisplay } from '@/services/domain/ticket-service/ticket-code'
import { backendNow } from '@/services/platform/backend-clock'

import { markSlips } from '../waiting-jobs/copy-mark'
import { KITCHEN_COMMANDS } from '../layouts/commands'
import { LINE_WIDTH, notePieces, ticketTime } from '../layouts/formats'
import { wrapped } from '../layouts/markup'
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

/** Broken between its words where it is too long. */
const line = (text: string, width = Infinity): string =>
  wrapped(printable(text), width)
    .map((part) => `${part}\n`)
    .join('') || '\n'

const heading = (text: string, width: number, size: string = SIZE_DOUBLE): string =>
  ALIGN_CENTER + BOLD_ON + size + line(text, width / 2) + INIT

const indented = (texts: string[], width: number): string =>
  texts.map((text) => line(`    ${text}`, width)).join('')

const itemText = ({ quantity, itemName, modifiers = [], note }: KitchenPrintLine, width: number): string =>
  [
    BOLD_ON + SIZE_DOUBLE + line(`${quantity} x ${itemName}`, width / 2) + INIT,
    modifiers.length > 0
      ? `\n${COLOR_RED}${BOLD_ON}${SIZE_DOUBLE}${indented(modifiers, width / 2)}${INIT}`
      : '',
    `${indented(notePieces(note), width)}\n`,
  ].join('')

export const buildEscPosTicket = (
  departmentName: string,
  items: KitchenPrintLine[],
  meta: KitchenTicketMeta,
  withCut: boolean,
  charactersPerLine = LINE_WIDTH,
): string => {
  const dots = '.'.repeat(charactersPerLine)
  const title = (text: string, size?: string) => heading(text, charactersPerLine, size)
  return [
    INIT,
    meta.isUpdate ? `${title('*** REPRINT ***')}\n` : '',
    `${title(resolveDepartmentLabel(departmentName))}\n`,
    title(formatTicketDisplayId(meta)),
    `${title(meta.ticketName ?? '', SIZE_WIDE)}\n`,
    line(ticketTime(meta.date ?? backendNow())),
    meta.teamMemberName ? line(meta.teamMemberName) : '',
    `${ALIGN_CENTER}\n${dots}\n\n${INIT}`,
    ...items.map((item) => itemText(item, charactersPerLine)),
    `${ALIGN_CENTER}${dots}\n\n\n\n\n`,
    withCut ? PARTIAL_CUT : '',
  ].join('')
}

/** A slip as it is printed: each goes to other people. */
export const buildSlip = (
  { departmentName, items, noteChanges }: DepartmentPrintGroup,
  meta: KitchenTicketMeta,
  charactersPerLine?: number,
): string => {
  const slip = `${buildEscPosTicket(departmentName, items, meta, false, charactersPerLine)}\n\n${PARTIAL_CUT}`
  const changes = noteChanges?.map(
    ({ quantity, itemName, note }) => `${quantity} x ${itemName}: ${note || 'no note'}`,
  )
  return changes?.length ? markSlips(slip, ['note has changed:', ...changes]) : slip
}
