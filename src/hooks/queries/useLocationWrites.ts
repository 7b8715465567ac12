import { useQuery } from '@tanstack/react-query'

import { LocationService } from '@/services/domain/location-service'
import { updateLocation } from '@/services/domain/location-service/changes'
import { listOpenTicketNames, moveOpenTickets } from '@/services/domain/location-service/open-tickets'
import { queryKeys } from '@/services/platform/query-keys'
import { useLocationStore } from '@/store/useLocationStore'
import type { LocationChanges, NewLocation } from '@/types/location'
import type { Edit } from '@/utils/changes'
import { isGone, reasonOf } from '@/utils/errors'

import { useWrite } from './useWrite'

const store = useLocationStore.getState

interface SavedLocation {
  id: string
  userId: string
  /** All fields of a new location. Null for an existing one, which has an `edit`. */
  fields: NewLocation | null
  edit: Edit<LocationChanges>
}

async function changeLocation({ id, edit, userId }: SavedLocation) {
  try {
    return await updateLocation(id, edit, userId)
  } catch (error) {
    // It was deleted elsewhere, but the list still shows it.
    if (isGone(error)) void store().loadLocations(userId)
    throw error
  }
}

export const useSaveLocation = () =>
  useWrite({
    write: (saved: SavedLocation) =>
      saved.fields
        ? LocationService.createLocation({ ...saved.fields, id: saved.id }, saved.userId)
        : changeLocation(saved),
    onDone(location) {
      const { locations, ...actions } = store()
      if (locations.some(({ id }) => id === location.id)) actions.updateLocation(location.id, location)
      else actions.addLocation(location)
    },
  })

const openTicketsAt = (locationId: string) => ['locations', 'open-tickets', locationId]

/** Read each time: an old answer must not decide whether a location may be deleted. */
export const useOpenTicketNames = (locationId: string) =>
  useQuery({
    queryKey: openTicketsAt(locationId),
    queryFn: () => listOpenTicketNames(locationId),
    gcTime: 0,
  })

export const useMoveOpenTickets = () =>
  useWrite({
    write: ({ from, to }: { from: string; to: string }) => moveOpenTickets(from, to),
    isRepeatable: true,
    refresh: (_, { from }) => [openTicketsAt(from), queryKeys.tickets.all()],
    failure: (error) => `Tickets not moved. ${reasonOf(error)}`,
  })

export const useDeleteLocation = () =>
  useWrite({
    failure: (error) => `Location not deleted. ${reasonOf(error)}`,
    async write({ id, userId }: { id: string; userId: string }) {
      await LocationService.deleteLocation(id)
      // Removed here too, since the list may fail to load.
      store().removeLocation(id)
      await store().loadLocations(userId)
    },
  })
