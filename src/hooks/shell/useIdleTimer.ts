import { useEffect, useEffectEvent } from 'react'

import { getLastPosInteractionAt, onPosActivity } from '@/services/platform/pos-activity'

interface IdleTimer {
  /** Milliseconds without an interaction. */
  timeout: number
  enabled: boolean
  onIdle: () => void
}

/** Fires once for each idle period. The time before it was enabled counts too. */
export function useIdleTimer({ timeout, enabled, onIdle }: IdleTimer): void {
  const fire = useEffectEvent(onIdle)

  useEffect(() => {
    if (!enabled) return
    let timer: ReturnType<typeof setTimeout>
    const restart = () => {
      clearTimeout(timer)
      timer = setTimeout(() => fire(), getLastPosInteractionAt() + timeout - Date.now())
    }
    restart()
    const stopListening = onPosActivity(restart)
    return () => {
      clearTimeout(timer)
      stopListening()
    }
  }, [enabled, timeout])
}
