import { useEffect } from 'react'
import { AppState } from 'react-native'

import { keepScreenAwake, letScreenSleep } from '@/services/platform/device/keep-awake'
import { usePosDeviceSettingsStore } from '@/store/usePosDeviceSettingsStore'

const hold = () =>
  keepScreenAwake().catch((error) => console.warn('[KeepPosAwake] Failed to activate keep awake:', error))

/** The screen stays on while this is enabled and the device setting allows it. */
export function useKeepPosAwake(enabled = true): void {
  const isAllowed = usePosDeviceSettingsStore((state) => state.keepPosAwake)
  const isHeld = enabled && isAllowed

  useEffect(() => {
    if (!isHeld) return
    void hold()
    // A browser forgets it whenever its tab goes to the background.
    const subscription = AppState.addEventListener('change', (state) => {
      if (state === 'active') void hold()
    })
    return () => {
      subscription.remove()
      letScreenSleep().catch((error) => console.debug('The screen was not held awake:', error))
    }
  }, [isHeld])
}
