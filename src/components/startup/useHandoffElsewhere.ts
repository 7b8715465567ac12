import { usePathname, useSegments } from 'expo-router'
import { useEffect } from 'react'

import { useStartupTransition } from '@/hooks/shell/useStartupTransition'

/** The cover waits for the sale screen. A link or a reloaded page may open another one, which needs no cover. */
export function useHandoffElsewhere(): void {
  const { phase, releasePosHandoff } = useStartupTransition()
  const group: string | undefined = useSegments()[0]
  const path = usePathname()
  const isElsewhere = path !== '/' && group !== undefined && group !== '(no-auth)'

  useEffect(() => {
    if (phase === 'mounting-pos' && isElsewhere) releasePosHandoff()
  }, [phase, isElsewhere, releasePosHandoff])
}
