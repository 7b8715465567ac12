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

/** Whoever runs the register on Node may say which device it is to be. */
export function reportDeviceFacts(reported: Partial<DeviceFacts>): void {
  facts = { isDevice: false, ...reported }
}
