import { findPendingCopy, writeCopy } from '@/services/domain/ticket-service/copies'
import { isVoidedStatus } from '@/services/domain/ticket-service/records'
import { withoutMergedLines } from '@/services/domain/ticket-service/structure-rules'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { TicketRecord } from '@/types/ticket'

import { findRemoteTicket, shelveCopies, type TicketCopy } from './copies'

type Standing = Pick<TicketRecord, 'status' | 'void_reason_code' | 'void_reason_note'>

const isClosed = ({ status }: Standing) => status === 'completed' || isVoidedStatus(status)

const isMergedAway = (ticket: Standing) => ticket.void_reason_code === 'merged'

/** The note of a merge names its target: the same note is the same merge. */
const isClosedElsewhere = (here: Standing, there: Standing | null) =>
  !!there && isClosed(there) && !(isMergedAway(there) && there.void_reason_note === here.void_reason_note)

/**
 * Takes back a merge of this device when another register has closed one of its tickets first. Pushed as it is, the
 * target would charge a paid source again, and a paid target would take the source's lines with it unpaid. Safe to repeat.
 */
export async function undoOvertakenMerge(targetId: string, sourceId: string, sourceBefore?: TicketCopy) {
  if (!sourceBefore?.ticket) return
  const before = { ticket: sourceBefore.ticket, items: sourceBefore.items }
  const remoteTarget = await findRemoteTicket(targetId)
  const remoteSource = await findRemoteTicket(sourceId)
  await writeTransaction(async (tx) => {
    const target = await findPendingCopy(tx, targetId)
    const source = await findPendingCopy(tx, sourceId)
    if (!target || !source || !isMergedAway(source.ticket)) return
    // Paid or voided here as one ticket: that has happened, and stays.
    if (isClosed(target.ticket) && !isMergedAway(target.ticket)) return

    if (isClosedElsewhere(source.ticket, remoteSource)) {
      await writeCopy(tx, withoutMergedLines(target, before.items))
      await shelveCopies(tx, [sourceId])
    } else if (isClosedElsewhere(target.ticket, remoteTarget)) {
      await (before.ticket.sync_status === 'pending' ? writeCopy(tx, before) : shelveCopies(tx, [sourceId]))
    }
  })
}
