import { safeExecuteQuery } from '@/services/platform/database/engine'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'

/** Call it when the kitchen has seen the lines. Offline, it changes only tickets that wait to be sent anyway. */
export async function clearNewLineFlags(ticketId: string): Promise<void> {
  const updated_at = new Date().toISOString()
  if (await mayBeOnline()) {
    const lines = supabase.from('saved_order_items').update({ is_new: false, updated_at })
    await lines.match({ saved_order_id: ticketId, is_new: true }).throwOnError()
  } else {
    await safeExecuteQuery(
      'UPDATE saved_order_items SET is_new = 0, updated_at = ? WHERE saved_order_id = ? AND is_new = 1',
      [updated_at, ticketId],
    )
  }
}
