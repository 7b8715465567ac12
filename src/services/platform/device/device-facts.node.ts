import { arch, hostname, release, type } from 'node:os'

import type { DeviceFacts } from '@/types/device'

let facts: DeviceFacts = {
  uniqueId: hostname(),
  deviceName: hostname(),
  osName: type(),
  osVersion: release(),
  isDevice: false,
  cpuArchitectures: [arch()],
}

export const getAppVersion = (): string | null => facts.appVersion ?? null

export const readDeviceFacts = async (): Promise<DeviceFacts> => facts

/** Tests call this to be another device. */
export function reportDeviceFacts(reported: Partial<DeviceFacts>): void {
  facts = { isDevice: false, ...reported }
}
