/** What the platform says about this device. What it does not say is missing. */
export interface DeviceFacts {
  uniqueId?: string | null
  androidId?: string | null
  imei?: string | null
  serialNumber?: string | null
  deviceName?: string | null
  model?: string | null
  manufacturer?: string | null
  brand?: string | null
  productName?: string | null
  osName?: string | null
  osVersion?: string | null
  /** False on an emulator. */
  isDevice: boolean
  deviceType?: number | null
  cpuArchitectures?: string[] | null
  appVersion?: string | null
  appBuild?: string | null
  /** "wifi", "ethernet", "cellular" and others. */
  connectionType?: string | null
  ipAddress?: string | null
  subnetMask?: string | null
}

/** Which app an Android package is, and who signed it. */
export interface PackageIdentity {
  packageName: string
  certificates: string[]
}
