import { requireNativeModule } from 'expo'
import { applicationId } from 'expo-application'
import * as FileSystem from 'expo-file-system/legacy'
import { startActivityAsync } from 'expo-intent-launcher'

import type { PackageIdentity } from '@/types/device'

/** modules/package-reader */
const packageReader = () =>
  requireNativeModule<{
    getPackageArchiveInfo(fileUri: string): Promise<PackageIdentity | null>
    getInstalledPackageInfo(): Promise<PackageIdentity>
  }>('PackageReader')

const GRANT_READ_ACCESS = 1

/** Why no update can be installed here; null where one can. */
export const updatesUnavailableReason: string | null = null

/** Ends with a separator. */
export const getCacheDirectory = (): string | null => FileSystem.cacheDirectory

export const deleteFile = (uri: string): Promise<void> => FileSystem.deleteAsync(uri, { idempotent: true })

/** Returns the file's address, or null when it was cancelled. The total is below 1 while it is unknown. */
export async function downloadFile(
  url: string,
  target: string,
  onProgress: (written: number, total: number) => void,
): Promise<string | null> {
  const download = FileSystem.createDownloadResumable(url, target, {}, (progress) =>
    onProgress(progress.totalBytesWritten, progress.totalBytesExpectedToWrite),
  )
  return (await download.downloadAsync())?.uri ?? null
}

/** Null when the file is no package. */
export const getPackageArchiveInfo = async (uri: string): Promise<PackageIdentity | null> =>
  packageReader().getPackageArchiveInfo(uri)

export const getInstalledPackageInfo = async (): Promise<PackageIdentity> =>
  packageReader().getInstalledPackageInfo()

/** Settles when the installer closes. */
export async function openInstaller(uri: string): Promise<void> {
  await startActivityAsync('android.intent.action.VIEW', {
    data: await FileSystem.getContentUriAsync(uri),
    type: 'application/vnd.android.package-archive',
    flags: GRANT_READ_ACCESS,
  })
}

export async function openInstallPermissionSettings(): Promise<void> {
  await startActivityAsync('android.settings.MANAGE_UNKNOWN_APP_SOURCES', {
    data: `package:${applicationId}`,
  })
}
