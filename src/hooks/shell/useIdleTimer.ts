import { useEffect, useEffectEvent } from 'react'

import { getLastPosInteractionAt, onPosActivity } from '@/services/platform/pos-activity'

interface IdleTimer {
  /** Milliseconds without an interaction. */
  timeout: number
  enabled: boolean
  onIdle: () => void
}

/** Fires once for each idle period. The time before it was enabled counts too, and so does the time asleep. */
export function useIdleTimer({ timeout, enabled, onIdle }: IdleTimer): void {
  const fire = useEffectEvent(onIdle)

  useEffect(() => {
    if (!enabled) return
    let timer: ReturnType<typeof setTimeout>
    let dueAt = Infinity
    const expire = () => {
      dueAt = Infinity
      fire()
    }
    const restart = () => {
      clearTimeout(timer)
      dueAt = getLastPosInteractionAt() + timeout
      timer = setTimeout(expire, dueAt - Date.now())
    }
    restart()
    const stopListening = onPosActivity(() => {
      // Timers stop while the device sleeps. If the time is up when it wakes, the first touch comes too late.
      if (Date.now() >= dueAt) expire()
      restart()
    })
    return () => {
      clearTimeout(timer)
      stopListening()
    }
  }, [enabled, timeout])
}
