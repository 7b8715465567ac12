import { kvStorage } from '@/services/platform/kv-storage'
import { backendNow } from '@/services/platform/backend-clock'
import { supabase } from '@/services/platform/supabase'
import type { OnlineOrder } from '@/types/online-order'

// On the backend a claimed order looks like one that an operator has acknowledged. So the register notes the time
// that it wrote into the order, and knows its own claim by it after a lost answer or a restart.

const keyOf = (orderId: string) => `online_order_claim_${orderId}`

const findClaimTime = (orderId: string) => kvStorage.getJSON<string>(keyOf(orderId))

export const forgetClaim = (orderId: string) => kvStorage.remove(keyOf(orderId))

/** This register has claimed the order, and has neither finished nor released it. */
export const isClaimedHere = ({ id, status, acknowledged_at }: OnlineOrder): boolean =>
  status !== 'NEW' && Date.parse(findClaimTime(id) ?? '') === Date.parse(acknowledged_at ?? '')

/** The backend tests the status in the statement that writes it: exactly one register is answered true. */
export async function claimNewOnlineOrder(orderId: string): Promise<boolean> {
  // Another register may claim it in the same millisecond. The three digits after that tell them apart.
  const microseconds = 100 + Math.floor(Math.random() * 900)
  const now = backendNow().toISOString().replace('Z', `${microseconds}Z`)
  kvStorage.setJSON(keyOf(orderId), now)
  const { data } = await supabase
    .from('menu_order_inquiries')
    .update({ status: 'ACKNOWLEDGED', acknowledged_at: now, updated_at: now })
    .eq('id', orderId)
    // Its own claim too: browsers and Android send a request again when the connection breaks before the answer.
    .or(`status.eq.NEW,and(status.eq.ACKNOWLEDGED,acknowledged_at.eq.${now})`)
    // Some hosted projects test the condition again on what they answer, so the answer needs its columns.
    .select('id, status, acknowledged_at')
    .throwOnError()
  if (data.length === 0) forgetClaim(orderId)
  return data.length > 0
}

/** Sets the order back to "NEW", unless an operator has changed its status meanwhile. */
export async function releaseClaim(orderId: string): Promise<void> {
  const claimedAt = findClaimTime(orderId)
  if (!claimedAt) return
  await supabase
    .from('menu_order_inquiries')
    .update({ status: 'NEW', updated_at: backendNow().toISOString() })
    .match({ id: orderId, status: 'ACKNOWLEDGED', acknowledged_at: claimedAt })
    .throwOnError()
  forgetClaim(orderId)
}
