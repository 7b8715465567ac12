import { useEffect, useEffectEvent, useRef } from 'react'

import { useCurrentLocation } from '@/store/useLocationStore'

/**
 * Tells once of each entry that joins the list. Those in a location's first list were there before. Undefined is a
 * list that is not loaded.
 */
export function useArrivals<Entry extends { id: string }>(
  list: readonly Entry[] | undefined,
  onArrival: (entry: Entry) => void,
  /** Another value starts anew. */
  round?: unknown,
): void {
  const locationId = useCurrentLocation()?.id
  const seen = useRef<Set<string> | null>(null)
  const tell = useEffectEvent(onArrival)

  useEffect(() => {
    seen.current = null
  }, [locationId, round])

  useEffect(() => {
    if (!list) return
    if (!seen.current) seen.current = new Set(list.map(({ id }) => id))
    for (const entry of list) {
      if (seen.current.has(entry.id)) continue
      seen.current.add(entry.id)
      tell(entry)
    }
  }, [list, locationId, round])
}
