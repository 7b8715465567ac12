import { noAnswer } from '@/services/platform/backend-fetch'
import { writeTransaction } from '@/services/platform/database/transaction'
import { isRefusal } from '@/services/platform/push-pending'
import type { TicketBundle } from '@/types/ticket'
import { withTimeLimit } from '@/utils/time'

import { changesBeingSent } from './change-log'
import { endChange, requestTicketSync } from './outbox'
import { cacheBundles, noteAccepted } from './read-cache'

interface KeptChange<Kept, Answer> {
  changeId: string
  ticketIds: readonly string[]
  /** Writes the change on this device, and logs it under its id. */
  keep: () => Promise<Kept>
  /** Asks the backend for the same. */
  send: () => Promise<Answer>
  /** The tickets of the answer. */
  bundlesOf?: (answer: Answer) => readonly TicketBundle[]
  /** The app may end from now on: the change is made all the same. */
  onKept?: () => void
}

/** A waiter stands by, and with the look at the table before a save nobody waits longer than 8 seconds. */
const PATIENCE_MS = 7000

/**
 * Keeps a change on this device, and then has the backend make it. That makes each change once: without an answer the
 * push sends the same again, and nobody has to know whether the first try has arrived. Only a refusal fails, and takes
 * back what was kept.
 */
export async function sendKept<Kept, Answer>(change: KeptChange<Kept, Answer>): Promise<Kept | Answer> {
  const { changeId, ticketIds, keep, send, bundlesOf, onKept } = change
  changesBeingSent.add(changeId)
  try {
    const kept = await keep()
    onKept?.()
    try {
      const answer = await withTimeLimit(send(), PATIENCE_MS, () => {
        throw noAnswer()
      })
      await noteAccepted(async (tx) => {
        await cacheBundles(tx, bundlesOf?.(answer) ?? [])
        await endChange(tx, changeId, ticketIds)
      })
      return answer
    } catch (error) {
      if (isRefusal(error)) {
        await writeTransaction((tx) => endChange(tx, changeId, ticketIds))
        throw error
      }
      requestTicketSync()
      return kept
    }
  } finally {
    changesBeingSent.delete(changeId)
  }
}
