import { noAnswer } from '@/services/platform/backend-fetch'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { mayBeOnline } from '@/services/platform/online'
import { isRefusal } from '@/services/platform/push-pending'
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
import { withTimeLimit } from '@/utils/time'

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

/**
 * A waiter stands by, and with the look at the table before it nobody waits longer than 8 seconds. An answer that comes
 * later is not heard: by then the device may keep a newer change.
 */
const SAVE_PATIENCE_MS = 7000

/**
 * Makes the ticket or updates it, and is safe to repeat with the same id. A failure writes nothing on the device. When
 * the ticket was merged away meanwhile, `moved_to` is the one that has the lines.
 */
export async function saveTicketOnline(input: TicketSaveInput): Promise<TicketAnswer> {
  const payload = buildTicketPayload(input)
  const toLines = (lines: readonly TicketLineInput[]) =>
    buildTicketItemPayloads(input.id, lines, input.locationId, payload.updated_at)
  const { loaded, changeId } = input
  // Whoever does not say what was loaded has worked on what this device knows.
  const known = loaded ? [] : ((await writeTransaction((tx) => findKnownBundle(tx, input.id)))?.items ?? [])
  const sent = withKnownIds(toLines(input.items), known)
  const saving = supabase.rpc('save_ticket_with_items', {
    p_ticket: loaded?.fields ? toChangedPayload(input, payload) : payload,
    p_items: sent as unknown as Json,
    p_loaded: (loaded
      ? toLines(loaded.items)
      : known.map((line) => toLineRecord(line, null))) as unknown as Json,
    ...(changeId && { p_change_id: changeId }),
  })
  const noAnswerYet = () => ({ data: null, error: noAnswer() })
  const { data, error } = await withTimeLimit(saving, SAVE_PATIENCE_MS, noAnswerYet)
  if (error) {
    console.error('[TicketService] Online ticket save failed:', error)
    throw error
  }
  const saved = normalizeSavedTicketResult(data, input)
  const names = new Map(sent.map(({ id }, index) => [id, lineNamesOf(input.items[index])]))
  const items = saved.items.map((line) => ({ ...line, ...names.get(line.id) }))
  await noteAccepted(async (tx) => {
    await deleteTickets(tx, outbox, [input.id])
    await cacheBundles(tx, [{ ticket: saved.ticket, items }, ...(saved.moved_to ? [saved.moved_to] : [])])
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

async function keep(input: TicketSaveInput, isUpdate: boolean, mayBeStored = false): Promise<string> {
  const given = buildTicketPayload({ ...input, updatedAt: input.updatedAt || nextWriteTime() })
  await writeTransaction(async (tx) => {
    const known = await findKnownBundle(tx, input.id)
    const refusal = await findRefusal(tx, input, known)
    if (refusal && !mayBeStored) throw refusal
    if (known && isUpdate && !refusal) assertMayChangeLines(input, known)
    const { loaded, sent, items } = joinLines(input, known, given.updated_at)
    const change = { id: input.changeId, loaded, items: sent }
    // It may have been stored before the ticket was closed: only the backend can tell.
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
  requestTicketSync()
  return input.id
}

const sumOf = (lines: readonly TicketLineRow[]) => lines.reduce((sum, line) => sum + line.total_price, 0)

/** Throws when the device could not keep the ticket. */
export const saveTicketLocalFirst = (input: TicketSaveInput): Promise<string> => keep(input, false)

export const updateTicketLocalFirst = (input: TicketSaveInput): Promise<string> => keep(input, true)

/**
 * On the backend, and without its answer on this device. That sends the same change later, and the backend makes each
 * once: nobody has to know whether the first try has arrived. Null when it was kept here.
 */
async function store(input: TicketSaveInput, isForBackend: boolean, isUpdate: boolean) {
  if (isForBackend)
    try {
      return await saveTicketOnline(input)
    } catch (error) {
      if (isRefusal(error)) throw error
    }
  await keep(input, isUpdate, isForBackend)
  return null
}

export const storeTicket = async (input: TicketSaveInput): Promise<TicketAnswer | null> =>
  store(input, await mayBeOnline(), false)

/** After a change that waits on this device, in its turn. */
export const storeTicketUpdate = async (input: TicketSaveInput): Promise<TicketAnswer | null> =>
  store(input, (await mayBeOnline()) && !(await hasPendingLocalTicket(input.id)), true)
