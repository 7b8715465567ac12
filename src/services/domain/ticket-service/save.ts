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
  findDeviceCopy,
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
import { BRIEF_PATIENCE_MS, saveThenSend } from './save-then-send'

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

/** Tells the backend which discount the total includes: another register may have changed the discount since. */
const totalFieldsOf = ({ total_amount, discount_amount }: ReturnType<typeof buildTicketPayload>) => ({
  total_amount,
  discount_in_total: discount_amount,
})

/** For a ticket that was loaded before: only the fields that were changed here. Others may have changed the rest. */
const toChangedPayload = (input: TicketSaveInput, payload: ReturnType<typeof buildTicketPayload>) => {
  const { created_by: _by, created_at: _at, ticket_code: _code, ...fields } = payload
  return {
    id: payload.id,
    ...totalFieldsOf(payload),
    ...changedFieldsOf(input.loaded?.fields, fields),
  }
}

async function requestSave(input: TicketSaveInput): Promise<TicketAnswer> {
  const payload = buildTicketPayload(input)
  const toLines = (lines: readonly TicketLineInput[]) =>
    buildTicketItemPayloads(input.id, lines, input.locationId, payload.updated_at)
  const { loaded, changeId } = input
  // A caller that passes no loaded lines has changed the ticket as it is on this device.
  const before = loaded
    ? toLines(loaded.items)
    : ((await writeTransaction((tx) => findDeviceCopy(tx, input.id)))?.items ?? []).map((line) =>
        toLineRecord(line, null),
      )
  const sent = withIdsOf(toLines(input.items), before as TicketLineRow[])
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
 * Creates or updates the ticket. Safe to repeat with the same id. A failure writes nothing on the device. If the ticket
 * was merged into another meanwhile, `moved_to` is that one.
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

/** The backend's error for a closed ticket. Saved as open again, a paid ticket would be charged twice. */
async function findRefusal(tx: SqliteConnection, input: TicketSaveInput, copy: TicketBundle | null) {
  const status = (await findPendingStatus(tx, input.id)) ?? copy?.ticket.status ?? 'active'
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
 * A line that was removed and added again gets its old id back. If another register has charged the old line meanwhile,
 * a line with a new id would be charged again.
 */
function withIdsOf(lines: TicketLineRow[], earlier: readonly TicketLineRow[]): TicketLineRow[] {
  const free = earlier.filter(({ id }) => !lines.some((line) => line.id === id))
  return lines.map((line) => {
    if (earlier.some(({ id }) => id === line.id)) return line
    const index = free.findIndex((one) => lineMergeKey(one) === lineMergeKey(line))
    return index < 0 ? line : { ...line, id: free.splice(index, 1)[0]!.id }
  })
}

/** Lines that were added to the ticket on this device after it was loaded stay. */
function joinLines(input: TicketSaveInput, copy: TicketBundle | null, time: string) {
  const toRows = (lines: readonly TicketLineInput[]) => toLineRows(input.id, lines, input.locationId, time)
  if (!input.loaded || !copy) {
    const loaded = copy?.items ?? []
    const items = withIdsOf(toFreshLines(input.id, input.items, input.locationId, time), loaded)
    return { loaded, sent: items, items }
  }
  const loaded = toRows(input.loaded.items)
  const sent = withIdsOf(toRows(input.items), loaded)
  return { loaded, sent, items: changeLines(copy.items, loaded, sent) }
}

/** With `isForBackend`, the backend is asked next, and decides whether the ticket may be changed. */
async function saveOnDevice(input: TicketSaveInput, isUpdate: boolean, isForBackend = false): Promise<void> {
  const payload = buildTicketPayload({ ...input, updatedAt: input.updatedAt || nextWriteTime() })
  await writeTransaction(async (tx) => {
    const copy = await findDeviceCopy(tx, input.id)
    const refusal = await findRefusal(tx, input, copy)
    if (!isForBackend) {
      if (refusal) throw refusal
      if (copy && isUpdate) assertMayChangeLines(input, copy)
    }
    const { loaded, sent, items } = joinLines(input, copy, payload.updated_at)
    const change = { id: input.changeId, loaded, items: sent }
    // The ticket is closed on this device: only log the change, and let the backend decide.
    if (refusal) {
      const ticket = input.loaded?.fields ? toChangedPayload(input, payload) : payload
      return logTicketChange(tx, 'save', [input.id], { ...change, ticket }, payload.updated_at, change.id)
    }
    if (!copy) return keepChange(tx, null, { ticket: { ...payload, ...billColumnsOf() }, items }, change)

    const changed = input.loaded?.fields ? toChangedPayload(input, payload) : payload
    const { user_id, created_by, created_at, ticket_code } = copy.ticket
    const ticket = {
      ...copy.ticket,
      ...changed,
      ...billColumnsOf(copy.ticket),
      updated_at: payload.updated_at,
      ...(isUpdate && { user_id, created_by, created_at, ticket_code: payload.ticket_code ?? ticket_code }),
    }
    const hasOtherDiscount = toCents(ticket.discount_amount) !== toCents(payload.discount_amount)
    if (hasOtherDiscount || toCents(sumOf(items)) !== toCents(sumOf(sent)))
      ticket.total_amount = Math.max(0, sumOf(items) - ticket.discount_amount)
    const fields = {
      ticket: { id: input.id, ...changedFieldsOf(copy.ticket, changed), ...totalFieldsOf(payload) },
    }
    return keepChange(tx, copy, { ticket, items }, { ...change, ...fields })
  })
}

const sumOf = (lines: readonly TicketLineRow[]) => lines.reduce((sum, line) => sum + line.total_price, 0)

async function saveAndRequestSync(input: TicketSaveInput, isUpdate: boolean): Promise<string> {
  await saveOnDevice(input, isUpdate)
  requestTicketSync()
  return input.id
}

/** Throws when the device could not store the ticket. */
export const saveTicketLocalFirst = (input: TicketSaveInput) => saveAndRequestSync(input, false)

export const updateTicketLocalFirst = (input: TicketSaveInput) => saveAndRequestSync(input, true)

// For the cart: on the backend if it answers, else on this device. Null when the ticket waits to be sent.

function sendSave(input: TicketSaveInput, isUpdate: boolean, onSaved?: () => void) {
  const changeId = input.changeId ?? randomUUID()
  const change = { ...input, changeId }
  return saveThenSend({
    changeId,
    ticketIds: [change.id],
    save: () => saveOnDevice(change, isUpdate, true).then(() => null),
    send: () => requestSave(change),
    bundlesOf,
    onSaved,
    patienceMs: isUpdate ? undefined : BRIEF_PATIENCE_MS,
  })
}

export async function storeTicket(
  input: TicketSaveInput,
  onSaved?: () => void,
): Promise<TicketAnswer | null> {
  if (await mayBeOnline()) return sendSave(input, false, onSaved)
  await saveTicketLocalFirst(input)
  return null
}

/** While an earlier change of the ticket waits, the update waits too, so that they are sent in order. */
export async function storeTicketUpdate(
  input: TicketSaveInput,
  onSaved?: () => void,
): Promise<TicketAnswer | null> {
  if ((await mayBeOnline()) && !(await hasPendingLocalTicket(input.id))) return sendSave(input, true, onSaved)
  await updateTicketLocalFirst(input)
  return null
}
