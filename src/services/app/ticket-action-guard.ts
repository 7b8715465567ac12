import { canApprove } from '@/services/domain/team-permissions/approver'
import { teamService } from '@/services/domain/team-service'
import {
  getLocalBillPrintCount,
  hasUnsentBillPrint,
  recordActionEvent,
  recordActionOutcome,
} from '@/services/domain/ticket-service/action-events'
import {
  loadPersistedTicketActionPolicy,
  needsApproval,
  type TicketAction,
} from '@/services/domain/ticket-service/action-policy'
import { hasPendingLocalTicket } from '@/services/domain/ticket-service/outbox'
import { PATIENCE_MS } from '@/services/domain/ticket-service/patience'
import { randomUUID } from '@/services/platform/device/random'
import { mayBeOnline } from '@/services/platform/online'
import { isRefusal } from '@/services/platform/sending'
import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'
import { codeOf, messageOf } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

// A protected action goes in three steps: `authorizeTicketAction`, the action, `markTicketActionResult`.

export interface TicketActionRequest {
  ticket: { id: string; bill_print_count?: number | null }
  action: TicketAction
  /** Whose policy applies. */
  locationId: string
  pin?: string
  idempotencyKey?: string
}

export interface TicketActionAuthorization {
  eventId: string
  action: TicketAction
  ticketId: string
  /** The member whose PIN was accepted. Null when none was needed. */
  approvedBy: string | null
  wasOffline: boolean
  /** Includes this print, if the action is one. */
  billPrintCount: number
}

/** Ask for the PIN of the owner or a manager, and try again with it. */
export class TicketActionOverrideRequiredError extends Error {
  override readonly name = 'TicketActionOverrideRequiredError'
  readonly action: TicketAction

  constructor(action: TicketAction) {
    super('Owner or manager override required')
    this.action = action
  }
}

type Decision = Omit<TicketActionAuthorization, 'action' | 'ticketId'>

const NO_DATA_FOUND = 'P0002'

async function requireApprover({ action, pin, locationId }: TicketActionRequest): Promise<string> {
  if (!pin) throw new TicketActionOverrideRequiredError(action)
  const member = await teamService.authenticateWithPin(pin, locationId)
  if (member && canApprove(member, useTeamStore.getState().jobRoles)) return member.id
  throw new Error('Invalid owner or manager PIN')
}

async function decideOnDevice(request: TicketActionRequest, key: string): Promise<Decision> {
  const { ticket, action, locationId } = request
  const [policy, storedCount] = await Promise.all([
    loadPersistedTicketActionPolicy(locationId),
    getLocalBillPrintCount(ticket.id),
  ])
  const count = Math.max(ticket.bill_print_count ?? 0, storedCount)
  const approvedBy = needsApproval(policy, action, count) ? await requireApprover(request) : null
  const event = {
    id: randomUUID(),
    idempotency_key: key,
    ticket_id: ticket.id,
    location_id: locationId,
    action,
    approved_by: approvedBy,
    policy_version: policy.version,
  }
  // The guests get their bill even when the device cannot note it.
  const recorded = await recordActionEvent(event, count).catch((error) => {
    console.warn('[TicketActionGuard] Failed to record the event:', error)
    return { eventId: event.id, billPrintCount: action === 'bill_print' ? count + 1 : count }
  })
  return { ...recorded, approvedBy, wasOffline: true }
}

/**
 * Null when this device has to decide, since the guests want to pay: without an answer, or for a new ticket that is not
 * sent yet. If the request has arrived after all, its key keeps the bill from counting twice.
 */
async function askBackend(
  { ticket, action, pin }: TicketActionRequest,
  key: string,
): Promise<Decision | null> {
  // Before the request: the ticket may be sent while the backend's answer is on its way.
  const wasWaiting = await hasPendingLocalTicket(ticket.id)
  const { data, error } = await supabase.rpc('authorize_ticket_action', {
    p_ticket_id: ticket.id,
    p_action: action,
    p_pin: pin || null,
    p_idempotency_key: key,
  })
  if (error) {
    if (/override required/i.test(messageOf(error))) throw new TicketActionOverrideRequiredError(action)
    if (!isRefusal(error) || (codeOf(error) === NO_DATA_FOUND && wasWaiting)) return null
    throw error
  }
  const [row] = [data].flat()
  if (!row) throw new Error('Ticket action authorization returned no data')
  return {
    eventId: String(row.event_id),
    approvedBy: row.approved_by || null,
    wasOffline: false,
    billPrintCount: row.bill_print_count ?? ticket.bill_print_count ?? 0,
  }
}

const operatorId = () => useTeamStore.getState().currentTeamMember?.id

/** By ticket: an approval when it is opened in the cart also serves for its next update. */
const addItemsAuthorizations = new Map<string, Decision & { operator?: string }>()

/** An approval is only for the operator who got it: the next one may take over the cart. */
function findAddItemsAuthorization(ticketId: string) {
  const found = addItemsAuthorizations.get(ticketId)
  return found?.operator === operatorId() ? found : undefined
}

/** A bill print is counted here, even if the printer then fails. */
export async function authorizeTicketAction(
  request: TicketActionRequest,
): Promise<TicketActionAuthorization> {
  const { ticket, action } = request
  const key = request.idempotencyKey || randomUUID()
  const operator = operatorId()
  // Until the backend has heard of a bill that was printed offline, it would let the ticket change without a PIN.
  const isForBackend = (await mayBeOnline()) && !(await hasUnsentBillPrint(ticket.id))
  const asking = isForBackend ? askBackend(request, key) : null
  // A waiter who adds a round does not wait long for the answer: the save checks the ticket once more.
  const isUrgent = action === 'add_items' && !request.pin
  const answer = asking && (isUrgent ? withTimeLimit(asking, PATIENCE_MS, () => null) : asking)
  const decision = (await answer) ?? (await decideOnDevice(request, key))
  if (action === 'add_items') addItemsAuthorizations.set(ticket.id, { ...decision, operator })
  return { ...decision, action, ticketId: ticket.id }
}

/** Never throws. */
export async function markTicketActionResult(
  eventId: string,
  status: 'succeeded' | 'failed',
  message?: string | null,
): Promise<void> {
  await recordActionOutcome(eventId, status, message ?? null)
  if (!(await mayBeOnline())) return
  const { error } = await supabase.rpc('complete_ticket_action_event', {
    p_event_id: eventId,
    p_status: status,
    p_error_message: message ?? null,
  })
  if (error) console.warn('[TicketActionGuard] Failed to update server event:', error)
}

export const getPendingAddItemsAuthorization = (ticketId: string): string | null =>
  findAddItemsAuthorization(ticketId)?.eventId ?? null

/** Only an approval by PIN counts: without one, the ticket may have been billed since. */
export const hasApprovedAddItems = (ticketId: string): boolean =>
  Boolean(findAddItemsAuthorization(ticketId)?.approvedBy)

/** With `ofEvent`, only that event's approval is used up: a slow step must not use up a later one. */
export function consumeAddItemsAuthorization(ticketId: string, ofEvent?: string): string | null {
  const eventId = getPendingAddItemsAuthorization(ticketId)
  if (!ofEvent || ofEvent === eventId) addItemsAuthorizations.delete(ticketId)
  return eventId
}
