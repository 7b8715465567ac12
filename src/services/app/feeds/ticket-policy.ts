import {
  persistTicketActionPolicyCache,
  subscribeToTicketActionPolicy,
} from '@/services/domain/ticket-service/action-policy'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'

/** Keeps the store and the offline copy at the location's current policy. Returns the function that stops this. */
export function followTicketActionPolicy(locationId: string): () => void {
  let hasEnded = false
  async function renew(): Promise<void> {
    try {
      await useTicketActionPolicyStore.getState().refresh(locationId)
      // The store may hold the policy of another location by now.
      if (hasEnded) return
      await persistTicketActionPolicyCache({ locationId, ...useTicketActionPolicyStore.getState().policy })
    } catch (error) {
      console.warn('[AppInitializer] Ticket action policy refresh failed:', error)
    }
  }
  void renew()
  const unsubscribe = subscribeToTicketActionPolicy(locationId, renew)
  return () => {
    hasEnded = true
    unsubscribe()
  }
}
