import { confirm } from '@/components/ui/confirm'
import { refreshTables } from '@/services/domain/cart/ticket-caches'
import { listTicketsAtTable } from '@/services/domain/table-service/tables'

/** Another register may have taken the table while the dialog was open. True when the ticket may go there. */
export async function mayShareTable(tableId: string, ticketId: string | null): Promise<boolean> {
  const sitting = await listTicketsAtTable(tableId).catch((error) => {
    console.warn('The tickets of the table could not be read:', error)
    return []
  })
  const others = sitting.filter(({ id }) => id !== ticketId)
  if (others.length === 0) return true
  refreshTables()
  const names = others.flatMap(({ ticket_name }) => ticket_name || []).join(', ')
  return confirm({
    title: 'Table taken',
    message: `This table has an open ticket already${names && `: ${names}`}. Save another one there?`,
    confirmText: 'Save anyway',
    cancelText: 'Pick another',
  })
}
