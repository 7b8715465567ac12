import { refreshTickets } from '@/services/domain/cart/ticket-caches'
import { appEvents } from '@/services/platform/events'
import { mayBeOnline } from '@/services/platform/online'
import { isRefusal, sendInOrder } from '@/services/platform/sending'
import {
  ensureDatabaseReady,
  executeSelectQuery,
  persistDebugLog,
  safeExecuteQuery,
} from '@/services/platform/database/engine'
import { ensureOnlineSupabaseSession } from '@/services/platform/offline-auth'
import { supabase } from '@/services/platform/supabase'

import { sendOutbox } from '@/services/sync/send-outbox'
import { messageOf } from '@/utils/errors'
import { tellNotices } from './notices'
import { replayTicketChanges } from './replay'

interface TicketSyncResult {
  ticketsSynced: number
  itemsSynced: number
}

const log = (level: 'info' | 'warn' | 'error', message: string, data?: unknown) =>
  persistDebugLog(level, 'TicketSyncService', message, data)

/**
 * Reports the ticket actions that were approved on this device, such as bill prints, which the backend counts. Each
 * waits until its ticket is sent. An event that is refused is never sent again.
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
  await sendInOrder(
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

/** Sends the tickets of this device to the backend and then forgets them here. */
export class TicketSyncService {
  private isSyncing = false
  private currentRun: Promise<unknown> = Promise.resolve()
  private syncTimer: ReturnType<typeof setTimeout> | undefined
  private syncQueue: Promise<unknown> = Promise.resolve()
  private retryMs = 1000

  isOnline = mayBeOnline

  /** Does nothing offline or during another run. Never throws. */
  async syncPendingTickets(): Promise<TicketSyncResult> {
    const result = { ticketsSynced: 0, itemsSynced: 0 }
    if (this.isSyncing) return result
    this.isSyncing = true
    const run = this.send(result)
      .catch(async (error) => {
        console.error('[TicketSyncService] Sync failed:', error)
        await log('error', 'Sync failed', error)
      })
      .finally(() => {
        this.isSyncing = false
      })
    this.currentRun = run
    await run
    return result
  }

  private async send(result: TicketSyncResult): Promise<void> {
    // Without a session the backend refuses everything, and a refused event is never sent again.
    if (!(await this.isOnline()) || !(await ensureOnlineSupabaseSession())) return
    await ensureDatabaseReady()
    // Before the tickets: the backend drops the customer of a ticket if it does not have them yet.
    await sendOutbox(['customers'])
    const { tickets: replayed, items, isUnfinished, notices } = await replayTicketChanges()
    result.ticketsSynced += replayed
    result.itemsSynced += items
    if (replayed > 0) refreshTickets()
    appEvents.emit('tickets_sent')
    tellNotices(notices)
    if (isUnfinished) this.retryLater()
    await syncPendingTicketActionEvents()

    const { ticketsSynced, itemsSynced } = result
    if (ticketsSynced + itemsSynced > 0)
      await log('info', `Synced tickets: ${ticketsSynced}, items: ${itemsSynced}`)
  }

  /** Until the backend has a ticket's closing, every other register offers to charge it again. */
  private retryLater() {
    this.retryMs = Math.min(this.retryMs * 2, 60_000)
    this.requestTicketSync(this.retryMs)
  }

  /** Starts a run after the delay; requests made meanwhile become one. */
  requestTicketSync(delayMs = 0): void {
    // A new change begins with short retries again, however long those of earlier changes have become.
    if (delayMs === 0) this.retryMs = 1000
    clearTimeout(this.syncTimer)
    this.syncTimer = setTimeout(() => {
      // A run under way may have read the waiting changes before this one: another follows it.
      this.syncQueue = this.syncQueue.then(() => this.currentRun).then(() => this.syncPendingTickets())
    }, delayMs)
  }
}

export const ticketSyncService = new TicketSyncService()

appEvents.on('ticket_sync_requested', ({ delayMs }) => ticketSyncService.requestTicketSync(delayMs))
