import { useEffect } from 'react'

import { isTabletDevice } from '@/services/platform/device/device-info'
import { lockOrientation } from '@/services/platform/device/orientation'

/** By the kind of device, not by the width of its window. */
export function useDeviceOrientationLock(): void {
  useEffect(() => {
    lockOrientation(isTabletDevice() ? 'landscape' : 'portrait').catch((error) =>
      console.warn('Failed to lock screen orientation:', error),
    )
  }, [])
}
