import type { DeviceFacts } from '@/types/device'

type Read = string | null | undefined

/** Null for an empty text, or one by which the platform says that it has none. */
function reported(read: Read, ...placeholders: string[]): string | null {
  const text = read?.trim()
  return text && !placeholders.includes(text.toLowerCase()) ? text : null
}

const uidOf = (facts: DeviceFacts) => reported(facts.uniqueId) ?? 'unknown-device'

const resolveImei = (facts: DeviceFacts) =>
  reported(facts.imei, 'unknown') ?? reported(facts.androidId) ?? uidOf(facts)

const resolveSerialNumber = (facts: DeviceFacts) =>
  reported(facts.serialNumber, 'unknown', 'unknown serial') ?? uidOf(facts)

export const toCollectedInfo = (facts: DeviceFacts) => ({
  deviceUid: uidOf(facts),
  deviceName: reported(facts.deviceName) ?? 'Unknown Device',
  model: reported(facts.model) ?? 'Unknown',
  manufacturer: reported(facts.manufacturer) ?? 'Unknown',
  brand: reported(facts.brand) ?? 'Unknown',
  osName: reported(facts.osName) ?? 'Unknown',
  osVersion: reported(facts.osVersion) ?? 'Unknown',
  platform: reported(facts.osName) ?? 'Unknown',
  imei: resolveImei(facts),
  serialNumber: resolveSerialNumber(facts),
  ipAddress: reported(facts.ipAddress, '0.0.0.0'),
  appVersion: reported(facts.appVersion) ?? '0',
  appBuild: reported(facts.appBuild) ?? '0',
  metadata: {
    isDevice: facts.isDevice,
    deviceType: facts.deviceType ?? null,
    productName: reported(facts.productName),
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
