import {
  persistTicketActionPolicyCache,
  subscribeToTicketActionPolicy,
} from '@/services/domain/ticket-service/action-policy'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'

async function renew(locationId: string): Promise<void> {
  try {
    await useTicketActionPolicyStore.getState().refresh(locationId)
    await persistTicketActionPolicyCache({ locationId, ...useTicketActionPolicyStore.getState().policy })
  } catch (error) {
    console.warn('[AppInitializer] Ticket action policy refresh failed:', error)
  }
}

/** Keeps the store and the offline copy at the location's current policy. Gives the function that ends this. */
export function followTicketActionPolicy(locationId: string): () => void {
  void renew(locationId)
  return subscribeToTicketActionPolicy(locationId, () => renew(locationId))
}
