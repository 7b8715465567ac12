import type { DeviceFacts } from '@/types/device'

type Read = string | null | undefined

/** Null for an empty text, and for those by which the platform says that it does not know. */
function known(read: Read, ...placeholders: string[]): string | null {
  const text = read?.trim()
  return text && !placeholders.includes(text.toLowerCase()) ? text : null
}

const uidOf = (facts: DeviceFacts) => known(facts.uniqueId) ?? 'unknown-device'

const resolveImei = (facts: DeviceFacts) =>
  known(facts.imei, 'unknown') ?? known(facts.androidId) ?? uidOf(facts)

const resolveSerialNumber = (facts: DeviceFacts) =>
  known(facts.serialNumber, 'unknown', 'unknown serial') ?? uidOf(facts)

export const toCollectedInfo = (facts: DeviceFacts) => ({
  deviceUid: uidOf(facts),
  deviceName: known(facts.deviceName) ?? 'Unknown Device',
  model: known(facts.model) ?? 'Unknown',
  manufacturer: known(facts.manufacturer) ?? 'Unknown',
  brand: known(facts.brand) ?? 'Unknown',
  osName: known(facts.osName) ?? 'Unknown',
  osVersion: known(facts.osVersion) ?? 'Unknown',
  platform: known(facts.osName) ?? 'Unknown',
  imei: resolveImei(facts),
  serialNumber: resolveSerialNumber(facts),
  ipAddress: known(facts.ipAddress, '0.0.0.0'),
  appVersion: known(facts.appVersion) ?? '0',
  appBuild: known(facts.appBuild) ?? '0',
  metadata: {
    isDevice: facts.isDevice,
    deviceType: facts.deviceType ?? null,
    productName: known(facts.productName),
    supportedCpuArchitectures: facts.cpuArchitectures ?? [],
  },
})

export type CollectedDeviceInfo = ReturnType<typeof toCollectedInfo>

export const toDeviceRecord = (
  info: CollectedDeviceInfo,
  userId: string,
  locationId: string | null,
  now: string,
) => ({
  user_id: userId,
  location_id: locationId,
  device_uid: info.deviceUid,
  device_name: info.deviceName,
  model: info.model,
  manufacturer: info.manufacturer,
  brand: info.brand,
  os_name: info.osName,
  os_version: info.osVersion,
  platform: info.platform,
  imei: info.imei,
  serial_number: info.serialNumber,
  ip_address: info.ipAddress,
  app_version: info.appVersion,
  app_build: info.appBuild,
  is_online: true,
  last_seen_at: now,
  last_active_at: now,
  updated_at: now,
  metadata: info.metadata,
})
