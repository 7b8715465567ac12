import { updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'

import { changedFieldsOf, hasWaitingChange, logTicketChange } from './change-log'
import { findPendingCopy } from './copies'
import { outbox } from './local-tables'
import { findCachedBundle, isOpenOlderCopy } from './read-cache'

/**
 * An open ticket that was changed here before there was a log would be sent whole, and take away what others have ordered
 * since. The read cache has it as it was before, so that it can be told as a change like any other.
 */
export const logOlderCopies = (): Promise<void> =>
  writeTransaction(async (tx) => {
    const copies = await tx.all<{ id: string }>(`SELECT id FROM saved_orders WHERE ${isOpenOlderCopy}`)
    for (const { id } of copies) {
      const [copy, before] = [await findPendingCopy(tx, id), await findCachedBundle(tx, id)]
      if (!copy || !before || (await hasWaitingChange(tx, id))) continue
      const ticket = { id, ...changedFieldsOf(before.ticket, copy.ticket) }
      const change = { ticket, loaded: before.items, items: copy.items }
      await logTicketChange(tx, 'save', [id], change, copy.ticket.updated_at)
      await updateRow(tx, outbox.tickets, id, { is_logged: 1 })
    }
  })
