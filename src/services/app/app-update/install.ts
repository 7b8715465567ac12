/*
 * Downloads a release into the app cache, compares the package with the installed app and opens
 * the installer only when they match. downloadAndInstallApk holds a single slot during all of
 * this. Within it, downloadVerified returns a path only after isVerified has agreed, and otherwise
 * deletes the file and throws.
 */
import {
  deleteFile,
  downloadFile,
  getCacheDirectory,
  getInstalledPackageInfo,
  getPackageArchiveInfo,
  openInstaller,
} from '@/services/platform/device/installer'
import type { PackageIdentity } from '@/types/device'
import { createSingleFlight } from '@/utils/single-flight'

import type { AppRelease } from './release'

type OnProgress = (fraction: number) => void

/** The version comes from outside and may hold "/". */
const fileNameOf = (version: string) => `zolva-pos-${version.replace(/[^A-Za-z0-9.+-]/g, '_')}.apk`

/**
 * Copied before sorting, so the identity itself keeps its order. Certificates listed as b, a and
 * as a, b both give "a,b".
 */
const signersOf = ({ certificates }: PackageIdentity) => [...certificates].sort().join()

const isSameApp = (archive: PackageIdentity, installed: PackageIdentity) =>
  archive.packageName === installed.packageName &&
  archive.certificates.length > 0 &&
  signersOf(archive) === signersOf(installed)

/** False also when the file cannot be checked. */
async function isVerified(file: string): Promise<boolean> {
  try {
    const archive = await getPackageArchiveInfo(file)
    return archive !== null && isSameApp(archive, await getInstalledPackageInfo())
  } catch (error) {
    console.warn('[AppUpdate] The package could not be checked:', error)
    return false
  }
}

async function downloadVerified({ version, url }: AppRelease, onProgress?: OnProgress): Promise<string> {
  const cache = getCacheDirectory()
  if (!cache) throw new Error('The app cache directory is unavailable.')
  const target = cache + fileNameOf(version)
  // A successful run leaves its file in the cache, so one of the same version may still be here.
  await deleteFile(target)
  try {
    const file = await downloadFile(url, target, (written, total) => {
      if (total > 0) onProgress?.(written / total)
    })
    if (!file) throw new Error('The APK download did not complete.')
    if (!(await isVerified(file))) throw new Error('The downloaded update failed verification.')
    return file
  } catch (error) {
    // A partial or rejected file is gone before the caller sees the error.
    await deleteFile(target)
    throw error
  }
}

const installs = createSingleFlight<void>()

/** One at a time: a second could replace the file between its check and the installer. */
export async function downloadAndInstallApk(release: AppRelease, onProgress?: OnProgress): Promise<void> {
  if (installs.find()) throw new Error('An update is already being installed.')
  // The whole chain runs inside the slot, which stays taken until the installer's promise settles.
  // No await stands between find and run, so another call cannot slip in there.
  await installs.run(async () => openInstaller(await downloadVerified(release, onProgress)))
}
