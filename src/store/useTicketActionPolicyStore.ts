import { create } from 'zustand'

import {
  DEFAULT_TICKET_ACTION_POLICY,
  FAIL_CLOSED_TICKET_ACTION_POLICY,
  fetchTicketActionPolicy,
  loadCachedTicketActionPolicy,
  type TicketActionPolicy,
} from '@/services/domain/ticket-service/action-policy'

interface TicketActionPolicyState {
  policy: TicketActionPolicy
  loading: boolean
  source: 'server' | 'cache' | 'fail-closed' | null
  hasCachedPolicy: boolean
  /** Why the backend's answer is missing. */
  error: string | null
}

interface TicketActionPolicyActions {
  /** From this device alone, for a start that must not wait for the network. */
  hydrate: (locationId: string) => Promise<void>
  /** From the backend, if it answers. */
  refresh: (locationId: string) => Promise<void>
}

type Loaded = Omit<TicketActionPolicyState, 'loading'>

async function loadCopy(locationId: string, error: string | null = null): Promise<Loaded> {
  const policy = await loadCachedTicketActionPolicy(locationId)
  return policy
    ? { policy, source: 'cache', hasCachedPolicy: true, error }
    : { policy: FAIL_CLOSED_TICKET_ACTION_POLICY, source: 'fail-closed', hasCachedPolicy: false, error }
}

async function load(locationId: string): Promise<Loaded> {
  try {
    const policy = await fetchTicketActionPolicy(locationId)
    return { policy, source: 'server', hasCachedPolicy: true, error: null }
  } catch (error) {
    return loadCopy(locationId, error instanceof Error ? error.message : String(error))
  }
}

/** The current location's policy. */
export const useTicketActionPolicyStore = create<TicketActionPolicyState & TicketActionPolicyActions>()((
  set,
) => {
  const loadWith = (read: (locationId: string) => Promise<Loaded>) => async (locationId: string) => {
    set({ loading: true, error: null })
    set({ ...(await read(locationId)), loading: false })
  }
  return {
    policy: DEFAULT_TICKET_ACTION_POLICY,
    loading: false,
    source: null,
    hasCachedPolicy: false,
    error: null,
    hydrate: loadWith((locationId) => loadCopy(locationId)),
    refresh: loadWith(load),
  }
})
