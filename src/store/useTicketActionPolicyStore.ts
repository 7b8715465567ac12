import { create } from 'zustand'

import {
  DEFAULT_TICKET_ACTION_POLICY,
  type LoadedTicketActionPolicy,
  loadTicketActionPolicy,
  loadTicketActionPolicyFromDevice,
  type TicketActionPolicy,
  type TicketActionPolicyChange,
  updateTicketActionPolicy,
} from '@/services/domain/ticket-service/action-policy'
import { messageOf } from '@/utils/errors'

interface TicketActionPolicyStore extends Omit<LoadedTicketActionPolicy, 'source'> {
  /** Null before the first load. */
  source: LoadedTicketActionPolicy['source'] | null
  loading: boolean
  /** From this device alone, for a start that must not wait for the network. */
  hydrate: (locationId: string) => Promise<void>
  /** From the backend, if it answers. */
  refresh: (locationId: string) => Promise<void>
  /** A failure is thrown, and leaves the policy as it was. */
  setPolicy: (change: TicketActionPolicyChange) => Promise<TicketActionPolicy>
}

/** The current location's policy. */
export const useTicketActionPolicyStore = create<TicketActionPolicyStore>()((set) => {
  /** An answer for a location that was left meanwhile must not become the current policy. */
  let lastAskedFor: string | undefined
  const loadWith = (read: typeof loadTicketActionPolicy) => async (locationId: string) => {
    lastAskedFor = locationId
    set({ loading: true, error: null })
    const loaded = await read(locationId)
    if (locationId === lastAskedFor) set({ ...loaded, loading: false })
  }
  return {
    policy: DEFAULT_TICKET_ACTION_POLICY,
    loading: false,
    source: null,
    hasCachedPolicy: false,
    error: null,
    hydrate: loadWith(loadTicketActionPolicyFromDevice),
    refresh: loadWith(loadTicketActionPolicy),

    async setPolicy(change) {
      set({ loading: true, error: null })
      try {
        const policy = await updateTicketActionPolicy(change)
        set({ policy, source: 'server', hasCachedPolicy: true, error: null, loading: false })
        return policy
      } catch (error) {
        set({ loading: false, error: messageOf(error, String(error)) })
        throw error
      }
    },
  }
})

export const useTicketActionPolicy = (): TicketActionPolicy =>
  useTicketActionPolicyStore((store) => store.policy)
