import { noAnswer } from '@/services/platform/backend-fetch'
import { writeTransaction } from '@/services/platform/database/transaction'
import { appEvents } from '@/services/platform/events'
import { isRefusal } from '@/services/platform/sending'
import type { TicketBundle } from '@/types/ticket'
import { withTimeLimit } from '@/utils/time'

import { changesBeingSent } from './change-log'
import { endChange, requestTicketSync } from './outbox'
import { cacheBundles, noteAccepted } from './read-cache'

interface SavedChange<Saved, Answer> {
  changeId: string
  ticketIds: readonly string[]
  /** Writes the change on this device, and logs it under its id. */
  save: () => Promise<Saved>
  /** Sends the same change to the backend. */
  send: () => Promise<Answer>
  /** The tickets of the answer. */
  bundlesOf?: (answer: Answer) => readonly TicketBundle[]
  /** The change is safe on this device: from now on it is sent even if the app ends. */
  onSaved?: () => void
  /** How long the caller waits for the answer, if not until the request has ended. */
  patienceMs?: number
}

/** A waiter waits for an order at most 8 seconds: one for the look at the table before, the rest for the save. */
const SAVE_PATIENCE_MS = 7000

/** For what is hardly ever refused, such as a new order: over a slow line, the waiter goes on to the next table. */
export const BRIEF_PATIENCE_MS = 1000

/**
 * Saves a change on this device, then sends it. Without an answer, the ticket sync sends it again: the backend makes a
 * change only once for an id. Fails only when the backend refuses, which takes the change back here. A refusal that comes
 * after `patienceMs` is left to the ticket sync, which tells of it.
 */
export async function saveThenSend<Saved, Answer>(
  change: SavedChange<Saved, Answer>,
): Promise<Saved | Answer> {
  const { changeId, ticketIds, save, send, bundlesOf, onSaved, patienceMs = SAVE_PATIENCE_MS } = change
  let isLate = false
  const endSending = () => changesBeingSent.delete(changeId)

  async function finish(saved: Saved) {
    try {
      const answer = await withTimeLimit(send(), SAVE_PATIENCE_MS, () => {
        throw noAnswer()
      })
      await noteAccepted(async (tx) => {
        await cacheBundles(tx, bundlesOf?.(answer) ?? [])
        await endChange(tx, changeId, ticketIds)
      })
      appEvents.emit('tickets_sent')
      return answer
    } catch (error) {
      if (isRefusal(error) && !isLate) throw error
      requestTicketSync()
      return saved
    }
  }

  changesBeingSent.add(changeId)
  try {
    const saved = await save()
    onSaved?.()
    const sent = finish(saved)
    return await withTimeLimit(sent, patienceMs, () => {
      isLate = true
      void sent.finally(endSending)
      return saved
    }).catch(async (refusal) => {
      await writeTransaction((tx) => endChange(tx, changeId, ticketIds))
      throw refusal
    })
  } finally {
    if (!isLate) endSending()
  }
}
