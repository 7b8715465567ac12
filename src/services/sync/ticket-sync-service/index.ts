import { refreshTickets } from '@/services/domain/cart/ticket-caches'
import { forgetCompletion, listPendingCompletions } from '@/services/domain/ticket-service/completion'
import { retireCopies } from '@/services/domain/ticket-service/copies'
import { logOlderCopies } from '@/services/domain/ticket-service/older-copies'
import { appEvents } from '@/services/platform/events'
import { mayBeOnline } from '@/services/platform/online'
import { isRefusal, pushInOrder } from '@/services/platform/push-pending'
import {
  ensureDatabaseReady,
  executeSelectQuery,
  persistDebugLog,
  safeExecuteQuery,
} from '@/services/platform/database/engine'
import { ensureOnlineSupabaseSession } from '@/services/platform/offline-auth'
import { supabase } from '@/services/platform/supabase'

import { pushOutbox } from '@/services/sync/outbox-push'
import { messageOf } from '@/utils/errors'
import { toLineRecord } from '@/services/domain/ticket-service/line-records'
import { dropCopies, readTicketCopy, saveTicket, settleCopy, shelveCopies } from './copies'
import { tellNotices } from './notices'
import { replayTicketChanges } from './replay'

interface TicketSyncResult {
  ticketsSynced: number
  itemsSynced: number
}

const log = (level: 'info' | 'warn' | 'error', message: string, data?: unknown) =>
  persistDebugLog(level, 'TicketSyncService', message, data)

/**
 * Reports the ticket actions that were approved on this device, of tickets that the backend has by now: it counts their
 * bills. What it refuses is never sent again.
 */
async function syncPendingTicketActionEvents(): Promise<void> {
  const events = await executeSelectQuery<{ id: string }>(
    `SELECT id, idempotency_key, ticket_id, location_id, action, status, approved_by, policy_version,
       created_at AS occurred_at, error_message
     FROM ticket_action_events event WHERE sync_status = 'pending' AND NOT EXISTS (
       SELECT 1 FROM pending_ticket_structure_ops, json_each(ticket_ids) changed
       WHERE pending_ticket_structure_ops.sync_status = 'pending' AND changed.value = event.ticket_id)
     ORDER BY event.created_at, event.rowid`,
  )
  await pushInOrder(
    events,
    async (event) => {
      const { error } = await supabase.rpc('sync_offline_ticket_action_event', { p_event: event })
      if (error) throw error
      await safeExecuteQuery(
        "UPDATE ticket_action_events SET sync_status = 'synced', updated_at = ? WHERE id = ?",
        [new Date().toISOString(), event.id],
      )
    },
    async ({ id }, error) => {
      if (!isRefusal(error)) return
      await safeExecuteQuery(
        `UPDATE ticket_action_events
         SET sync_status = 'conflict', status = 'conflict', error_message = ?, updated_at = ? WHERE id = ?`,
        [messageOf(error), new Date().toISOString(), id],
      )
    },
  )
}

/** Completions that an earlier version has left without a change in the log. */
const syncPendingCompletions = async (): Promise<number> =>
  pushInOrder(
    await listPendingCompletions(),
    async ({ id, total_amount, ...completion }) => {
      const total = total_amount !== null && { total_amount }
      const { error } = await supabase
        .from('saved_orders')
        .update({ ...completion, ...total, status: 'completed', updated_at: completion.completed_at })
        .eq('id', id)
        .neq('status', 'completed')
      if (error) throw error
      await forgetCompletion(id)
    },
    async ({ id }, error) => console.error('[TicketSyncService] Failed to complete ticket:', id, error),
  )

/** Answers the number of lines that went with the ticket; null when its copy stays, to be sent again. */
async function syncTicket(id: string): Promise<number | null> {
  const copy = await readTicketCopy(id)
  if (copy.ticket?.sync_status !== 'pending') return null
  try {
    await saveTicket(copy.ticket, copy.items)
  } catch (error) {
    // Completed or voided elsewhere: the backend will never take this copy.
    if (isRefusal(error) && messageOf(error).startsWith('Ticket is already')) {
      await settleCopy(copy, id, shelveCopies)
      await log('warn', `Ticket ${id} was closed elsewhere`, error)
    }
    throw error
  }
  if (await settleCopy(copy, id, retireCopies)) return copy.items.length
  await log('info', `Deferred remove for ticket ${id}: local state advanced during sync`)
  return null
}

/** Replaces the backend's lines of a ticket by those of this device. Answers how many there are. */
async function syncItemsForTicket(id: string): Promise<number> {
  const copy = await readTicketCopy(id)
  if (copy.items.length === 0) return 0
  // New lines first: cut off in between, the ticket has too many lines until the next push, but never none.
  const written = await supabase
    .from('saved_order_items')
    .upsert(copy.items.map((line) => toLineRecord(line, copy.ticket)))
  if (written.error) throw written.error
  const kept = copy.items.map((line) => line.id).join()
  const removed = await supabase
    .from('saved_order_items')
    .delete()
    .eq('saved_order_id', id)
    .not('id', 'in', `(${kept})`)
  if (removed.error) throw removed.error
  return (await settleCopy(copy, id, dropCopies)) ? copy.items.length : 0
}

/** Sends the tickets of this device to the backend and then forgets them here. */
export class TicketSyncService {
  private isSyncing = false
  private currentPush: Promise<unknown> = Promise.resolve()
  private syncTimer: ReturnType<typeof setTimeout> | undefined
  private syncQueue: Promise<unknown> = Promise.resolve()
  private retryMs = 1000

  isOnline = mayBeOnline

  /** Nothing happens offline or while another push runs. Never throws. */
  async syncPendingTickets(): Promise<TicketSyncResult> {
    const result = { ticketsSynced: 0, itemsSynced: 0 }
    if (this.isSyncing) return result
    this.isSyncing = true
    const push = this.push(result)
      .catch(async (error) => {
        console.error('[TicketSyncService] Sync failed:', error)
        await log('error', 'Sync failed', error)
      })
      .finally(() => {
        this.isSyncing = false
      })
    this.currentPush = push
    await push
    return result
  }

  private async push(result: TicketSyncResult): Promise<void> {
    // Without a session the backend refuses everything, and a refused event is never sent again.
    if (!(await this.isOnline()) || !(await ensureOnlineSupabaseSession())) return
    await ensureDatabaseReady()
    await logOlderCopies()
    result.ticketsSynced += await syncPendingCompletions()
    // The backend drops the name of a customer whom it does not know.
    await pushOutbox(['customers'])
    const { tickets: replayed, items, locked, notices } = await replayTicketChanges()
    result.ticketsSynced += replayed
    result.itemsSynced += items
    if (replayed > 0) refreshTickets()
    tellNotices(notices)
    this.retrySoon(locked.size > 0)
    await syncPendingTicketActionEvents()

    // A copy carries its count of bills. Sent ahead of the event of one of them, that bill would count twice.
    const tickets = await executeSelectQuery<{ id: string }>(
      `SELECT id FROM saved_orders WHERE sync_status = 'pending' AND is_logged = 0 AND id NOT IN
         (SELECT ticket_id FROM ticket_action_events WHERE sync_status = 'pending' AND action = 'bill_print')
       ORDER BY rowid`,
    )
    if (tickets.length > 0) await log('info', `Syncing ${tickets.length} pending tickets`)
    await pushInOrder(
      tickets.filter(({ id }) => !locked.has(id)),
      async ({ id }) => {
        const items = await syncTicket(id)
        if (items === null) return
        result.ticketsSynced++
        result.itemsSynced += items
      },
      async ({ id }, error) => console.error('[TicketSyncService] Failed to sync ticket:', id, error),
    )

    const withLines = await executeSelectQuery<{ id: string }>(
      `SELECT saved_order_id AS id FROM saved_order_items AS line
       WHERE sync_status = 'pending' AND NOT EXISTS
         (SELECT 1 FROM saved_orders WHERE id = line.saved_order_id AND sync_status = 'pending')
       GROUP BY saved_order_id ORDER BY min(line.rowid)`,
    )
    await pushInOrder(
      withLines.filter(({ id }) => !locked.has(id)),
      async ({ id }) => {
        result.itemsSynced += await syncItemsForTicket(id)
      },
      async ({ id }, error) => console.error('[TicketSyncService] Error syncing items:', id, error),
    )

    const { ticketsSynced, itemsSynced } = result
    if (ticketsSynced + itemsSynced > 0)
      await log('info', `Synced tickets: ${ticketsSynced}, items: ${itemsSynced}`)
  }

  /** Until the backend has a ticket's closing, every other register offers to charge it again. */
  private retrySoon(isWaiting: boolean) {
    this.retryMs = isWaiting ? Math.min(this.retryMs * 2, 60_000) : 1000
    if (isWaiting) this.requestTicketSync(this.retryMs)
  }

  /** Starts a push after the delay; requests made meanwhile become one. */
  requestTicketSync(delayMs = 0): void {
    clearTimeout(this.syncTimer)
    this.syncTimer = setTimeout(() => {
      // A push that is already running may have passed by what this one is for.
      this.syncQueue = this.syncQueue.then(() => this.currentPush).then(() => this.syncPendingTickets())
    }, delayMs)
  }
}

export const ticketSyncService = new TicketSyncService()

appEvents.on('ticket_sync_requested', ({ delayMs }) => ticketSyncService.requestTicketSync(delayMs))
