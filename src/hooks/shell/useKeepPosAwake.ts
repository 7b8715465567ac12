import { useEffect } from 'react'

import { onAppStateChange } from '@/services/platform/device/app-state'
import { keepScreenAwake, letScreenSleep } from '@/services/platform/device/keep-awake'
import { usePosDeviceSettingsStore } from '@/store/usePosDeviceSettingsStore'

const hold = () =>
  keepScreenAwake().catch((error) => console.warn('[KeepPosAwake] Failed to activate keep awake:', error))

/** The screen stays on while this is enabled and the device setting allows it. */
export function useKeepPosAwake(enabled = true): void {
  const isAllowed = usePosDeviceSettingsStore((state) => state.keepPosAwake)
  const staysAwake = enabled && isAllowed

  useEffect(() => {
    if (!staysAwake) return
    void hold()
    // A browser forgets it whenever its tab goes to the background.
    const stopListening = onAppStateChange((isInForeground) => {
      if (isInForeground) void hold()
    })
    return () => {
      stopListening()
      letScreenSleep().catch((error) => console.debug('The screen was not held awake:', error))
    }
  }, [staysAwake])
}
