import type { QueryClient, QueryKey } from '@tanstack/react-query'

import { teamService } from '@/services/domain/team-service'
import { queryKeys, teamQueryKeys } from '@/services/platform/query-keys'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useTeamStore } from '@/store/useTeamStore'

interface Cache {
  queryClient: QueryClient
  userId?: string | null
}

/** What other registers change all day, the most urgent first. */
const volatileKeys = (userId: Cache['userId']): QueryKey[] => [
  queryKeys.tickets.all(),
  queryKeys.onlineOrders.all(),
  queryKeys.transactions.all(),
  userId ? ['profile', userId] : ['profile'],
  teamQueryKeys.all,
]

const catalogKeys = (userId: Cache['userId']): QueryKey[] => [
  queryKeys.categories.all(),
  queryKeys.departments.all(),
  queryKeys.items.all(),
  queryKeys.discounts.all(),
  queryKeys.customers.all(),
  queryKeys.locations.all(),
  queryKeys.units.all(userId),
]

/** What is on the screen is read again one after the other: the network has only just woken up. */
export async function invalidateVolatileResumeQueries({ queryClient, userId }: Cache): Promise<void> {
  const keys = volatileKeys(userId)
  await Promise.all(keys.map((queryKey) => queryClient.invalidateQueries({ queryKey, refetchType: 'none' })))
  for (const queryKey of keys) await queryClient.refetchQueries({ queryKey, type: 'active' })
}

/** Not for a resume or a reconnect: their one read of the catalog publishes its own lists. */
export async function invalidateCatalogResumeQueries({ queryClient, userId }: Cache): Promise<void> {
  await Promise.all(catalogKeys(userId).map((queryKey) => queryClient.invalidateQueries({ queryKey })))
}

/** The catalog queries wait until a load has ended. */
export const clearUnsafePersistedResumeState = (): void =>
  usePOSDataStore.getState().setInitialDataLoaded(false)

async function clockOutAt(locationId?: string | null): Promise<void> {
  // Without a location it would close the clocks of all.
  if (!locationId) return console.warn('[CacheRecovery] Skipping unscoped location-switch clock-out')
  try {
    await teamService.autoClockOutActiveSessions(locationId)
    console.log('[CacheRecovery] Previous-location team sessions clocked out')
  } catch (error) {
    console.warn('[CacheRecovery] Failed to auto clock-out previous-location sessions:', error)
  }
}

interface LocationLeft extends Cache {
  clearTeamData?: boolean
  clockOutActiveSessions?: boolean
  /** By default the location of the operator's clock session. */
  previousLocationId?: string | null
}

/** Before another location is loaded: nothing of the one before may show there. */
export async function invalidateLocationScopedCaches({
  queryClient,
  userId,
  clearTeamData = false,
  clockOutActiveSessions = false,
  previousLocationId,
}: LocationLeft): Promise<void> {
  if (clockOutActiveSessions) {
    await clockOutAt(previousLocationId ?? useTeamStore.getState().currentSession?.location_id)
  }
  if (clearTeamData) {
    const { clearTeamData: clear, clockGateHasTeamMembers } = useTeamStore.getState()
    clear()
    // Staff work at every location: even after a failed load, the register must ask for a PIN.
    useTeamStore.setState({ clockGateHasTeamMembers })
  }
  clearUnsafePersistedResumeState()
  const keys = [...catalogKeys(userId), ...volatileKeys(userId), ['saved_orders'], ['ticket_assignments']]
  for (const queryKey of keys) queryClient.removeQueries({ queryKey })
}
