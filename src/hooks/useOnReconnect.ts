import { useEffect, useRef } from 'react'

import { useIsOnline } from './useIsOnline'

/** The query cache does not follow the network: a query that must be read again on its return asks here. */
export function useOnReconnect(action: () => unknown): void {
  const isOnline = useIsOnline()
  const wasOnline = useRef(isOnline)
  useEffect(() => {
    if (isOnline && !wasOnline.current) action()
    wasOnline.current = isOnline
  })
}
