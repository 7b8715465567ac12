import { useEffect, useState } from 'react'

import { readDeviceFacts } from '@/services/platform/device/device-facts'
import type { DeviceFacts } from '@/types/device'

export const LOADING_DETAILS = 'Loading device information...'

const detailsOf = (facts: DeviceFacts) => ({
  name: facts.deviceName || 'Unknown Device',
  id: facts.uniqueId || 'Unknown',
  model: [facts.manufacturer, facts.model || 'Unknown Model'].filter(Boolean).join(' '),
  system: `${facts.osName || 'Unknown OS'} ${facts.osVersion || 'Unknown Version'}`,
  appVersion: [facts.appVersion, facts.appBuild && `(${facts.appBuild})`].filter(Boolean).join(' '),
})

/** Read anew by each screen that opens; null until then. */
export function useDeviceDetails() {
  const [facts, setFacts] = useState<DeviceFacts | null>(null)
  useEffect(() => void readDeviceFacts().then(setFacts), [])
  return facts && detailsOf(facts)
}
