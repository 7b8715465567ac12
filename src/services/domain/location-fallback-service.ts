import { useLocationStore } from '@/store/useLocationStore'

type Row = Record<string, unknown>
type LocationId = string | null | undefined

export const getCurrentLocationId = (): string | null =>
  useLocationStore.getState().currentLocation?.id ?? null

export const hasLocation = (): boolean => Boolean(getCurrentLocationId())

const withLocation = <Fields extends Row>(fields: Fields, locationId: string) =>
  'location_id' in fields ? fields : { ...fields, location_id: locationId }

export function addLocationToQuery<Filters extends Row>(filters: Filters, requestedId?: LocationId) {
  const locationId = requestedId || getCurrentLocationId()
  if (locationId) return withLocation(filters, locationId)
  console.warn('[LocationFallback] No location available for query')
  return filters
}

export function addLocationToData<Data extends Row>(data: Data, requestedId?: LocationId) {
  const locationId = requestedId || getCurrentLocationId()
  if (locationId) return withLocation(data, locationId)
  console.error('[LocationFallback] No location available for data creation')
  throw new Error('No location selected. Please select a location first.')
}

interface FilterableQuery<Query> {
  eq?: (column: string, value: string) => Query
}

export function buildLocationQuery<Query extends FilterableQuery<Query>>(
  query: Query,
  requestedId?: LocationId,
): Query {
  const locationId = requestedId || getCurrentLocationId()
  if (locationId) return query.eq?.('location_id', locationId) ?? query
  console.warn('[LocationFallback] No location available for query building')
  return query
}

export function validateLocationAccess(
  record: { location_id?: LocationId },
  requestedId?: LocationId,
): boolean {
  const locationId = requestedId || getCurrentLocationId()
  return Boolean(locationId) && record.location_id === locationId
}

/** The current location for code that has no screen: it scopes what services read and write. */
export const LocationFallbackService = {
  getCurrentLocationId,
  hasLocation,
  addLocationToQuery,
  addLocationToData,
  buildLocationQuery,
  validateLocationAccess,
}
