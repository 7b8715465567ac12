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
  /** All of a new location, or what was changed of one that is there. */
  fields: NewLocation | null
  edit: Edit<LocationChanges>
}

async function changeLocation({ id, edit, userId }: SavedLocation) {
  try {
    return await updateLocation(id, edit, userId)
  } catch (error) {
    // The list still shows it.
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
      const { locations, ...held } = store()
      if (locations.some(({ id }) => id === location.id)) held.updateLocation(location.id, location)
      else held.addLocation(location)
    },
  })

const openTicketsAt = (locationId: string) => ['locations', 'open-tickets', locationId]

/** Asked anew each time: what was true an hour ago decides nothing here. */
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
      // The list may fail to load.
      store().removeLocation(id)
      await store().loadLocations(userId)
    },
  })
