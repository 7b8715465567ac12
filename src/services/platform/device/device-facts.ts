import NetInfo from '@react-native-community/netinfo'
import { getAndroidId, nativeApplicationVersion, nativeBuildVersion } from 'expo-application'
import Constants from 'expo-constants'
import * as Device from 'expo-device'
import { Platform } from 'react-native'

import type { DeviceFacts } from '@/types/device'

import { openFastStore } from './fast-store'
import { nameBrowser } from './browser-name'
import { randomUUID } from './random'

const isAndroid = Platform.OS === 'android'

export const getAppVersion = (): string | null =>
  isAndroid ? nativeApplicationVersion : (Constants.expoConfig?.version ?? null)

/** A browser has no id. It gets one, which no sign-out clears. */
function getBrowserId(): string {
  const store = openFastStore('zolva-device')
  const id = store.getString('id') || randomUUID()
  store.set('id', id)
  return id
}

async function readNetwork() {
  const { type, details } = await NetInfo.fetch()
  const local = (details ?? {}) as { ipAddress?: string | null; subnet?: string | null }
  return { connectionType: type, ipAddress: local.ipAddress, subnetMask: local.subnet }
}

async function attempt<Value>(read: () => Value | Promise<Value>): Promise<Value | null> {
  try {
    return await read()
  } catch (error) {
    console.warn('Error fetching device info:', error)
    return null
  }
}

/** Never fails. IMEI and serial number are absent: since Android 10 only the system's own apps get them. */
export async function readDeviceFacts(): Promise<DeviceFacts> {
  const uniqueId = await attempt(isAndroid ? getAndroidId : getBrowserId)
  return {
    uniqueId,
    androidId: isAndroid ? uniqueId : null,
    // A browser has no name, and a shop may have several.
    deviceName: isAndroid ? Device.deviceName : nameBrowser(Device.osName, uniqueId),
    model: Device.modelName,
    manufacturer: Device.manufacturer,
    brand: Device.brand,
    productName: Device.productName,
    // On Android the library's name for the system may be the fingerprint of a build.
    osName: isAndroid ? 'Android' : Device.osName,
    osVersion: Device.osVersion,
    isDevice: Device.isDevice,
    deviceType: Device.deviceType,
    cpuArchitectures: Device.supportedCpuArchitectures,
    appVersion: getAppVersion(),
    appBuild: nativeBuildVersion,
    ...(await attempt(readNetwork)),
  }
}
