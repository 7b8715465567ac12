import { titleFor } from '@/services/domain/cart/whose-payment'
import { ticketNameOf } from '@/services/domain/ticket-service/ticket-code'
import { formatMoney } from '@/store/format-currency'
import { backendNow } from '@/services/platform/backend-clock'
import { followChanges } from '@/services/platform/change-feed'
import { queryRecords } from '@/services/platform/database/records'
import { showAlert } from '@/services/platform/device/alert'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'
import type { TicketStatus } from '@/types/ticket'

import { endSplitsOfClosedTickets, endSplitOfClosedTicket } from '../checkout/closed-elsewhere'

interface PaidTicket {
  id: string
  ticket_name: string | null
  ticket_code: string | null
  paid_by: string | null
  paid_again_by: string[]
  status: TicketStatus
}

const columns = 'id, ticket_name, ticket_code, paid_by, paid_again_by, status'
const DAY_MS = 24 * 60 * 60 * 1000

async function readRecent(userId: string): Promise<PaidTicket[]> {
  const { data } = await supabase
    .from('saved_orders')
    .select(columns)
    .eq('user_id', userId)
    .filter('paid_again_by', 'neq', '{}')
    .gte('updated_at', new Date(+backendNow() - DAY_MS).toISOString())
    .throwOnError()
  return data as PaidTicket[]
}

/**
 * Tells the cashier when a ticket that was paid here has also been paid on another register. The other register tells it
 * too, but the guest may be standing here. Also ends split payments of tickets that were closed elsewhere. Returns the
 * function that stops this.
 */
export function followSecondPayments(userId: string): () => void {
  const key = scopedStorageKey('second-payments-told', userId)

  async function tell(ticket: PaidTicket) {
    const { id, paid_by, paid_again_by } = ticket
    const told = kvStorage.getList<string>(key)
    const mark = `${id} ${paid_again_by.length}`
    if (!paid_by || paid_again_by.length === 0 || told.includes(mark)) return
    const [payment] = await queryRecords<{ amount: number }>('payments', 'client_txn_id = ?', [paid_by])
    if (!payment) return
    kvStorage.setJSON(key, [mark, ...told].slice(0, 50))
    const name = ticketNameOf(ticket)
    showAlert(
      titleFor(name, 'Paid Twice'),
      `"${name}", which was paid here with ${formatMoney(payment.amount)}, was paid on another register too. The second payment stands among the transactions as "Paid Twice". The other register is told to give it back: ask there first, so that it is given back once.`,
    )
  }

  return followChanges({
    name: `second-payments-${userId}`,
    tables: [{ table: 'saved_orders', event: 'UPDATE', filter: `user_id=eq.${userId}` }],
    async onBurst({ changes, mayHaveMissed }) {
      const changed = changes.map((change) => change.new as unknown as PaidTicket)
      changed.forEach(endSplitOfClosedTicket)
      if (mayHaveMissed) await endSplitsOfClosedTickets()
      const missed = mayHaveMissed ? await readRecent(userId) : []
      for (const ticket of [...missed, ...changed]) await tell(ticket)
    },
  })
}
