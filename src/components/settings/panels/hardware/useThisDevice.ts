import { useEffect, useState } from 'react'

import { useAuth } from '@/hooks/useAuth'
import deviceRegistry, { type CollectedDeviceInfo } from '@/services/domain/device-registry-service'
import { useCurrentLocation } from '@/store/useLocationStore'

/** This device's details, empty until they are read. Reading them also renews the device's row on the backend. */
export function useThisDevice(): Partial<CollectedDeviceInfo> {
  const userId = useAuth().user?.id
  const locationId = useCurrentLocation()?.id ?? null
  const [device, setDevice] = useState<Partial<CollectedDeviceInfo>>({})

  useEffect(() => {
    deviceRegistry
      .collectDeviceInfo()
      .then(setDevice, (error) => console.warn('[HardwareContent] Failed loading device info:', error))
  }, [])

  useEffect(() => {
    if (!userId) return
    deviceRegistry
      .syncDeviceRecord(userId, locationId, true)
      .catch((error) => console.warn('[HardwareContent] Failed syncing device record:', error))
  }, [userId, locationId])

  return device
}
