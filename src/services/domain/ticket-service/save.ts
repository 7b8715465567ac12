import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import type { Json } from '@/types/database'
import type {
  TicketAnswer,
  TicketBundle,
  TicketLineInput,
  TicketLineRow,
  TicketSaveInput,
} from '@/types/ticket'
import { toCents } from '@/utils/money'

import { changedFieldsOf, logTicketChange } from './change-log'
import {
  findKnownBundle,
  findPendingStatus,
  hasPendingLocalTicket,
  keepChange,
  nextWriteTime,
  replaceLines,
  requestTicketSync,
} from './outbox'
import { changeLines } from './line-changes'
import { haveTicketItemsChanged, lineMergeKey } from './line-keys'
import { toLineRecord } from './line-records'
import { deleteTickets, outbox } from './local-tables'
import { cacheBundles, noteAccepted } from './read-cache'
import {
  billColumnsOf,
  buildTicketItemPayloads,
  buildTicketPayload,
  closedTicketError,
  isClosedStatus,
  lineNamesOf,
  toLineRows,
  toStoredStatus,
} from './records'
import { sendKept } from './send-kept'

// On the backend

export function normalizeSavedTicketResult(answer: unknown, input: TicketSaveInput): TicketAnswer {
  const { ticket, items, ...more } = (answer ?? {}) as Partial<TicketAnswer>
  return {
    ...more,
    ticket: ticket ?? { ...buildTicketPayload(input), ...billColumnsOf() },
    items: Array.isArray(items)
      ? items
      : buildTicketItemPayloads(input.id, input.items, input.locationId, input.updatedAt),
  }
}

/** A discount that was given elsewhere since then is not in this total. */
const totalOf = ({ total_amount, discount_amount }: ReturnType<typeof buildTicketPayload>) => ({
  total_amount,
  discount_in_total: discount_amount,
})

/** What a save may set of a ticket that was taken up: the rest is as others have it by now. */
const toChangedPayload = (input: TicketSaveInput, payload: ReturnType<typeof buildTicketPayload>) => {
  const { created_by: _by, created_at: _at, ticket_code: _code, ...fields } = payload
  return {
    id: payload.id,
    ...totalOf(payload),
    ...changedFieldsOf(input.loaded?.fields, fields),
  }
}

async function requestSave(input: TicketSaveInput): Promise<TicketAnswer> {
  const payload = buildTicketPayload(input)
  const toLines = (lines: readonly TicketLineInput[]) =>
    buildTicketItemPayloads(input.id, lines, input.locationId, payload.updated_at)
  const { loaded, changeId } = input
  // Whoever does not say what was loaded has worked on what this device knows.
  const before = loaded
    ? toLines(loaded.items)
    : ((await writeTransaction((tx) => findKnownBundle(tx, input.id)))?.items ?? []).map((line) =>
        toLineRecord(line, null),
      )
  const sent = withKnownIds(toLines(input.items), before as TicketLineRow[])
  const { data, error } = await supabase.rpc('save_ticket_with_items', {
    p_ticket: loaded?.fields ? toChangedPayload(input, payload) : payload,
    p_items: sent as unknown as Json,
    p_loaded: before as unknown as Json,
    ...(changeId && { p_change_id: changeId }),
  })
  if (error) {
    console.error('[TicketService] Online ticket save failed:', error)
    throw error
  }
  const saved = normalizeSavedTicketResult(data, input)
  const names = new Map(sent.map(({ id }, index) => [id, lineNamesOf(input.items[index])]))
  return { ...saved, items: saved.items.map((line) => ({ ...line, ...names.get(line.id) })) }
}

const bundlesOf = ({ moved_to, ...saved }: TicketAnswer) => (moved_to ? [saved, moved_to] : [saved])

/**
 * Makes the ticket or updates it, and is safe to repeat with the same id. A failure writes nothing on the device. When
 * the ticket was merged away meanwhile, `moved_to` is the one that has the lines.
 */
export async function saveTicketOnline(input: TicketSaveInput): Promise<TicketAnswer> {
  const saved = await requestSave(input)
  await noteAccepted(async (tx) => {
    await deleteTickets(tx, outbox, [input.id])
    await cacheBundles(tx, bundlesOf(saved))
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
async function findRefusal(tx: SqliteConnection, input: TicketSaveInput, known: TicketBundle | null) {
  const status = (await findPendingStatus(tx, input.id)) ?? known?.ticket.status ?? 'active'
  const wanted = toStoredStatus(input.status || 'active')
  return isClosedStatus(status) && wanted !== 'completed' && wanted !== toStoredStatus(status)
    ? closedTicketError(status, wanted)
    : null
}

function assertMayChangeLines(input: TicketSaveInput, { ticket, items }: TicketBundle) {
  const needsApproval =
    ticket.bill_print_count > 0 &&
    !input.actionAuthorizationId &&
    useTicketActionPolicyStore.getState().policy.requireAddItemsOverride
  if (needsApproval && haveTicketItemsChanged(input.loaded?.items ?? items, input.items))
    throw new Error('Owner or manager authorization is required to add items after a bill print.')
}

/**
 * A new line in place of an equal one is that line. Otherwise one that is paid elsewhere meanwhile, and so stays, would be
 * charged again with the new one.
 */
function withKnownIds(lines: TicketLineRow[], known: readonly TicketLineRow[]): TicketLineRow[] {
  const free = known.filter(({ id }) => !lines.some((line) => line.id === id))
  return lines.map((line) => {
    if (known.some(({ id }) => id === line.id)) return line
    const index = free.findIndex((one) => lineMergeKey(one) === lineMergeKey(line))
    return index < 0 ? line : { ...line, id: free.splice(index, 1)[0]!.id }
  })
}

/** What the device knows of the ticket may be newer than what was taken up: what came since stays. */
function joinLines(input: TicketSaveInput, known: TicketBundle | null, time: string) {
  const toRows = (lines: readonly TicketLineInput[]) => toLineRows(input.id, lines, input.locationId, time)
  if (!input.loaded || !known) {
    const loaded = known?.items ?? []
    const items = withKnownIds(toFreshLines(input.id, input.items, input.locationId, time), loaded)
    return { loaded, sent: items, items }
  }
  const loaded = toRows(input.loaded.items)
  const sent = withKnownIds(toRows(input.items), loaded)
  return { loaded, sent, items: changeLines(known.items, loaded, sent) }
}

/** With `isForBackend`, that decides whether the ticket may be changed, and is asked next. */
async function keep(input: TicketSaveInput, isUpdate: boolean, isForBackend = false): Promise<void> {
  const given = buildTicketPayload({ ...input, updatedAt: input.updatedAt || nextWriteTime() })
  await writeTransaction(async (tx) => {
    const known = await findKnownBundle(tx, input.id)
    const refusal = await findRefusal(tx, input, known)
    if (!isForBackend) {
      if (refusal) throw refusal
      if (known && isUpdate) assertMayChangeLines(input, known)
    }
    const { loaded, sent, items } = joinLines(input, known, given.updated_at)
    const change = { id: input.changeId, loaded, items: sent }
    // Closed, for all that this device knows: there is nothing to show of it.
    if (refusal) {
      const ticket = input.loaded?.fields ? toChangedPayload(input, given) : given
      return logTicketChange(tx, 'save', [input.id], { ...change, ticket }, given.updated_at, change.id)
    }
    if (!known) return keepChange(tx, null, { ticket: { ...given, ...billColumnsOf() }, items }, change)

    const changed = input.loaded?.fields ? toChangedPayload(input, given) : given
    const { user_id, created_by, created_at, ticket_code } = known.ticket
    const ticket = {
      ...known.ticket,
      ...changed,
      ...billColumnsOf(known.ticket),
      updated_at: given.updated_at,
      ...(isUpdate && { user_id, created_by, created_at, ticket_code: given.ticket_code ?? ticket_code }),
    }
    const hasOtherDiscount = toCents(ticket.discount_amount) !== toCents(given.discount_amount)
    if (hasOtherDiscount || toCents(sumOf(items)) !== toCents(sumOf(sent)))
      ticket.total_amount = Math.max(0, sumOf(items) - ticket.discount_amount)
    const fields = {
      ticket: { id: input.id, ...changedFieldsOf(known.ticket, changed), ...totalOf(given) },
    }
    return keepChange(tx, known, { ticket, items }, { ...change, ...fields })
  })
}

const sumOf = (lines: readonly TicketLineRow[]) => lines.reduce((sum, line) => sum + line.total_price, 0)

async function keepForPush(input: TicketSaveInput, isUpdate: boolean): Promise<string> {
  await keep(input, isUpdate)
  requestTicketSync()
  return input.id
}

/** Throws when the device could not keep the ticket. */
export const saveTicketLocalFirst = (input: TicketSaveInput) => keepForPush(input, false)

export const updateTicketLocalFirst = (input: TicketSaveInput) => keepForPush(input, true)

// For the cart, wherever that is to be done. Null when the backend has yet to hear of it.

function sendSave(given: TicketSaveInput, isUpdate: boolean, onKept?: () => void) {
  const changeId = given.changeId ?? randomUUID()
  const input = { ...given, changeId }
  return sendKept({
    changeId,
    ticketIds: [input.id],
    keep: () => keep(input, isUpdate, true).then(() => null),
    send: () => requestSave(input),
    bundlesOf,
    onKept,
  })
}

export async function storeTicket(input: TicketSaveInput, onKept?: () => void): Promise<TicketAnswer | null> {
  if (await mayBeOnline()) return sendSave(input, false, onKept)
  await saveTicketLocalFirst(input)
  return null
}

/** After a change that waits on this device, in its turn. */
export async function storeTicketUpdate(
  input: TicketSaveInput,
  onKept?: () => void,
): Promise<TicketAnswer | null> {
  if ((await mayBeOnline()) && !(await hasPendingLocalTicket(input.id))) return sendSave(input, true, onKept)
  await updateTicketLocalFirst(input)
  return null
}
