/*
 * Reads the latest release through one shared query, compares its version with the installed one,
 * and downloads and installs it on request. The comparison and installUpdate both use the release
 * that the query holds, so an install needs a finished read before it.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'

import {
  downloadAndInstallApk,
  fetchLatestPosRelease,
  getInstalledAppVersion,
  updatesUnavailableReason,
  type AppRelease,
} from '@/services/app/app-update'
import { queryKeys } from '@/services/platform/query-keys'
import { isReleaseNewer } from '@/utils/app-version'

/**
 * No release read yet, or a version that cannot be parsed, both give false, so no update is
 * offered on doubt.
 */
function isUpdate(release: AppRelease | null, installedVersion: string): boolean {
  try {
    return release !== null && isReleaseNewer(release.version, installedVersion)
  } catch {
    // The version of this build cannot be compared.
    return false
  }
}

/** The published release is shared; the state of an install belongs to each caller. */
export function useAppUpdate(enabled = true) {
  const query = useQuery({
    queryKey: queryKeys.appUpdate(),
    queryFn: ({ signal }) => fetchLatestPosRelease(signal),
    enabled: enabled && !updatesUnavailableReason,
    staleTime: 0,
    retry: 1,
  })
  const [isInstalling, setInstalling] = useState(false)
  const [downloadProgress, setDownloadProgress] = useState(0)
  const installedVersion = getInstalledAppVersion()
  const latestRelease = query.data ?? null

  async function installUpdate(): Promise<void> {
    // Without a release this resolves at once and leaves the progress and the installing flag
    // alone.
    if (!latestRelease) return
    setDownloadProgress(0)
    setInstalling(true)
    await downloadAndInstallApk(latestRelease, setDownloadProgress)
      .catch((error: unknown) => {
        // Callers can rely on an Error with a message, whatever was thrown. The flag is cleared
        // after success and failure alike, while the progress keeps its last value until the next
        // install sets it to 0.
        throw error instanceof Error ? error : new Error('Unable to install the update.')
      })
      .finally(() => setInstalling(false))
  }

  return {
    installedVersion,
    latestRelease,
    isUpdateAvailable: isUpdate(latestRelease, installedVersion),
    isChecking: query.isFetching,
    checkError: query.error,
    // A check by hand runs even where enabled is false, since refetch does not look at that
    // option.
    checkForUpdate: () => query.refetch(),
    installUpdate,
    isInstalling,
    downloadProgress,
  }
}
