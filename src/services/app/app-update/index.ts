/*
 * Gathers the update check, the install and the installer's settings for callers, and reads the
 * installed version, with 0.0.0 when the device gives none.
 */
import { getAppVersion } from '@/services/platform/device/device-facts'

export { openInstallPermissionSettings, updatesUnavailableReason } from '@/services/platform/device/installer'

export { downloadAndInstallApk } from './install'
export { fetchLatestPosRelease, type AppRelease } from './release'

export const getInstalledAppVersion = (): string => getAppVersion() || '0.0.0'
