import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { supabase } from '@/services/platform/supabase'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import type { TicketBundle, TicketLineInput, TicketSaveInput } from '@/types/ticket'

import {
  findKnownBundle,
  findPendingStatus,
  nextWriteTime,
  replaceLines,
  requestTicketSync,
  writeCopy,
} from './copies'
import { haveTicketItemsChanged } from './line-keys'
import { deleteTickets, outbox } from './local-tables'
import { cacheBundles, noteAccepted } from './read-cache'
import {
  billColumnsOf,
  buildTicketItemPayloads,
  buildTicketPayload,
  closedTicketError,
  isVoidedStatus,
  lineNamesOf,
  toLineRows,
  toStoredStatus,
} from './records'

// On the backend

export function normalizeSavedTicketResult(answer: unknown, input: TicketSaveInput): TicketBundle {
  const { ticket, items } = (answer ?? {}) as Partial<TicketBundle>
  return {
    ticket: ticket ?? { ...buildTicketPayload(input), ...billColumnsOf() },
    items: Array.isArray(items)
      ? items
      : buildTicketItemPayloads(input.id, input.items, input.locationId, input.updatedAt),
  }
}

/** Makes the ticket or updates it, and is safe to repeat with the same id. A failure writes nothing on the device. */
export async function saveTicketOnline(input: TicketSaveInput): Promise<TicketBundle> {
  const p_ticket = buildTicketPayload(input)
  const p_items = buildTicketItemPayloads(input.id, input.items, input.locationId, p_ticket.updated_at)
  const { data, error } = await supabase.rpc('save_ticket_with_items', { p_ticket, p_items })
  if (error) {
    console.error('[TicketService] Online ticket save failed:', error)
    throw error
  }
  const saved = normalizeSavedTicketResult(data, input)
  const items = saved.items.map((line, index) => ({ ...line, ...lineNamesOf(input.items[index]) }))
  await noteAccepted(async (tx) => {
    await deleteTickets(tx, outbox, [input.id])
    await cacheBundles(tx, [{ ticket: saved.ticket, items }])
  })
  return saved
}

// On the device

/** Lines that are saved anew are new work for the kitchen. */
const toFreshLines = (...save: Parameters<typeof toLineRows>) =>
  toLineRows(...save).map((line) => ({ ...line, status: 'pending' }))

export const replaceTicketItemsLocalFirst = (
  ticketId: string,
  lines: readonly TicketLineInput[],
  locationId: string | null | undefined,
  time?: string,
) => writeTransaction((tx) => replaceLines(tx, ticketId, toFreshLines(ticketId, lines, locationId, time)))

/** As the backend would. A paid copy that is overwritten before its push would be charged again. */
async function assertNotClosed(tx: SqliteConnection, input: TicketSaveInput, known: TicketBundle | null) {
  const status = (await findPendingStatus(tx, input.id)) ?? known?.ticket.status ?? 'active'
  const wanted = toStoredStatus(input.status || 'active')
  const isClosed = status === 'completed' || isVoidedStatus(status)
  if (isClosed && wanted !== 'completed' && wanted !== toStoredStatus(status))
    throw closedTicketError(status, wanted)
}

function assertMayChangeLines(input: TicketSaveInput, { ticket, items }: TicketBundle) {
  const needsApproval =
    ticket.bill_print_count > 0 &&
    !input.actionAuthorizationId &&
    useTicketActionPolicyStore.getState().policy.requireAddItemsOverride
  if (needsApproval && haveTicketItemsChanged(items, input.items))
    throw new Error('Owner or manager authorization is required to add items after a bill print.')
}

async function keep(input: TicketSaveInput, isUpdate: boolean): Promise<string> {
  const given = buildTicketPayload({ ...input, updatedAt: input.updatedAt || nextWriteTime() })
  await writeTransaction(async (tx) => {
    const known = await findKnownBundle(tx, input.id)
    await assertNotClosed(tx, input, known)
    const ticket = { ...given, ...billColumnsOf(known?.ticket) }
    if (known && isUpdate) {
      assertMayChangeLines(input, known)
      const { user_id, created_by, created_at, ticket_code } = known.ticket
      Object.assign(ticket, {
        user_id,
        created_by,
        created_at,
        ticket_code: given.ticket_code ?? ticket_code,
      })
    }
    const items = toFreshLines(input.id, input.items, input.locationId, given.updated_at)
    await writeCopy(tx, { ticket, items })
  })
  requestTicketSync()
  return input.id
}

/** Throws when the device could not keep the ticket. */
export const saveTicketLocalFirst = (input: TicketSaveInput): Promise<string> => keep(input, false)

export const updateTicketLocalFirst = (input: TicketSaveInput): Promise<string> => keep(input, true)
