import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { LocationService } from '@/services/domain/location-service'
import { assertPosActionAllowed } from '@/services/domain/pos-policy/gate'
import { deviceEvents } from '@/services/platform/events'
import { persistedStoreStorage } from '@/services/platform/kv-storage'
import { mayBeOnline } from '@/services/platform/online'
import { resetAtSignOut } from '@/store/account-stores'
import type { Location } from '@/types/location'
import { placeNameOf } from '@/utils/location-names'

interface Locations {
  /** Scopes every business row, query and sale of this register. */
  currentLocation: Location | null
  locations: Location[]
  isLoadingLocations: boolean
  isSwitchingLocation: boolean
  error: string | null
}

interface LocationActions {
  setCurrentLocation: (location: Location | null) => void
  setLocations: (locations: Location[]) => void
  loadLocations: (userId: string) => Promise<void>
  /** Throws `PosActionBlockedError` when this register may not switch now. */
  switchLocation: (locationId: string) => Promise<void>
  addLocation: (location: Location) => void
  updateLocation: (locationId: string, location: Location) => void
  removeLocation: (locationId: string) => void
  setLoadingLocations: (isLoading: boolean) => void
  setSwitchingLocation: (isSwitching: boolean) => void
  setError: (error: string | null) => void
  clearLocationData: () => void
  clearSwitchingState: () => void
  /** Answers the default location, even when another one stays current; null after a failure. */
  initializeDefaultLocation: (userId: string) => Promise<Location | null>
}

export type LocationStore = Locations & LocationActions

const initialState: Locations = {
  currentLocation: null,
  locations: [],
  isLoadingLocations: false,
  isSwitchingLocation: false,
  error: null,
}

const preferredOf = (locations: Location[]): Location | null =>
  locations.find((location) => location.is_default) ?? locations[0] ?? null

/** Where this register works, and where it could. It outlives restarts, so that an offline start knows both. */
export const useLocationStore = create<LocationStore>()(
  persist(
    (set, get) => {
      /** Counts the sign-outs: an answer from before one must not fill the store again. */
      let account = 0

      return {
        ...initialState,

        setCurrentLocation: (currentLocation) => set({ currentLocation }),
        setLocations: (locations) => set({ locations }),

        async loadLocations(userId) {
          const asked = account
          set({ isLoadingLocations: true, error: null })
          try {
            const offline = !(await mayBeOnline())
            const locations = offline ? get().locations : await LocationService.getLocations(userId)
            if (asked !== account) return
            const currentLocation = get().currentLocation ?? preferredOf(locations)
            if (offline) {
              console.log('[LocationStore] Offline startup: using persisted locations', {
                count: locations.length,
                currentLocationId: currentLocation?.id,
              })
            }
            set({ locations, currentLocation, isLoadingLocations: false })
          } catch (error) {
            console.error('Failed to load locations:', error)
            if (asked === account) set({ error: 'Failed to load locations', isLoadingLocations: false })
          }
        },

        async switchLocation(locationId) {
          assertPosActionAllowed('location.switch')
          const { currentLocation: previousLocation, isSwitchingLocation, locations } = get()
          if (isSwitchingLocation || locationId === previousLocation?.id) return
          const newLocation = locations.find((location) => location.id === locationId)
          if (!newLocation) {
            set({ error: 'Location not found' })
            return
          }
          set({ isSwitchingLocation: true, error: null, currentLocation: newLocation })
          deviceEvents.emit('location_switched', {
            previousLocationId: previousLocation?.id,
            previousLocation,
            newLocationId: locationId,
            newLocation,
          })
        },

        addLocation: (location) => set(({ locations }) => ({ locations: [...locations, location] })),

        updateLocation: (locationId, location) =>
          set(({ locations, currentLocation }) => ({
            locations: locations.map((one) => (one.id === locationId ? location : one)),
            currentLocation: currentLocation?.id === locationId ? location : currentLocation,
          })),

        removeLocation: (locationId) =>
          set((state) => {
            const locations = state.locations.filter(({ id }) => id !== locationId)
            const isCurrent = state.currentLocation?.id === locationId
            return { locations, currentLocation: isCurrent ? preferredOf(locations) : state.currentLocation }
          }),

        setLoadingLocations: (isLoadingLocations) => set({ isLoadingLocations }),
        setSwitchingLocation: (isSwitchingLocation) => set({ isSwitchingLocation }),
        setError: (error) => set({ error }),

        clearLocationData() {
          account++
          set(initialState)
        },

        clearSwitchingState: () => set({ isSwitchingLocation: false }),

        async initializeDefaultLocation(userId) {
          const asked = account
          set({ isLoadingLocations: true, error: null })
          try {
            if (!(await mayBeOnline())) {
              if (asked !== account) return null
              const location = get().currentLocation ?? preferredOf(get().locations)
              console.log(
                '[LocationStore] Offline startup: using cached default location',
                location?.id ?? 'none',
              )
              set({ currentLocation: location, isLoadingLocations: false })
              return location
            }
            const defaultLocation = await LocationService.getOrCreateDefaultLocation(userId)
            if (asked !== account) return null
            const current = get().currentLocation
            set({
              currentLocation: current ?? defaultLocation,
              locations:
                current && current.id !== defaultLocation.id
                  ? [current, defaultLocation]
                  : [current ?? defaultLocation],
              isLoadingLocations: false,
            })
            return defaultLocation
          } catch (error) {
            console.error('Failed to initialize default location:', error)
            if (asked === account) {
              set({ error: 'Failed to initialize default location', isLoadingLocations: false })
            }
            return null
          }
        },
      }
    },
    {
      name: 'dunox-location-storage',
      storage: createJSONStorage(() => persistedStoreStorage),
      partialize: ({ currentLocation, locations }) => ({ currentLocation, locations }),
    },
  ),
)

resetAtSignOut(() => useLocationStore.getState().clearLocationData(), useLocationStore)

const member = <Name extends keyof LocationStore>(name: Name) =>
  function useMember() {
    return useLocationStore((state) => state[name])
  }

export const useCurrentLocation = member('currentLocation')
/** The name that tells it from the other locations. */
export const useCurrentPlaceName = () =>
  useLocationStore(
    ({ currentLocation, locations }) => currentLocation && placeNameOf(currentLocation, locations),
  )
export const useLocations = member('locations')
export const useIsLoadingLocations = member('isLoadingLocations')
export const useIsSwitchingLocation = member('isSwitchingLocation')
export const useLocationError = member('error')
export const useSetCurrentLocation = member('setCurrentLocation')
export const useLoadLocations = member('loadLocations')
export const useSwitchLocation = member('switchLocation')
export const useAddLocation = member('addLocation')
export const useUpdateLocation = member('updateLocation')
export const useRemoveLocation = member('removeLocation')
export const useClearLocationData = member('clearLocationData')
export const useClearSwitchingState = member('clearSwitchingState')
export const useInitializeDefaultLocation = member('initializeDefaultLocation')
