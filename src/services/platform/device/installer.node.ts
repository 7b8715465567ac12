import { mkdtempSync } from 'node:fs'
import { appendFile, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import * as path from 'node:path'

import type { PackageIdentity } from '@/types/device'

// Downloads and files are real. A package is a JSON file that says which app it is.

export const updatesUnavailableReason: string | null = null

export const installedPackage: PackageIdentity = {
  packageName: 'app.zolva.pointofsale',
  certificates: ['release key'],
}

/** Node has neither screen. Tests set what opening one does. */
export const systemScreens = {
  installer: async (_uri: string): Promise<void> => Promise.reject(new Error('There is no installer here')),
  installPermission: async (): Promise<void> => Promise.reject(new Error('There are no settings here')),
}

let cache: string | undefined

export const getCacheDirectory = (): string | null =>
  (cache ??= mkdtempSync(path.join(tmpdir(), 'register-cache-')) + path.sep)

export const deleteFile = (uri: string): Promise<void> => rm(uri, { force: true })

export async function downloadFile(
  url: string,
  target: string,
  onProgress: (written: number, total: number) => void,
): Promise<string | null> {
  const { body, headers } = await fetch(url)
  if (!body) return null
  let written = 0
  for await (const chunk of body as unknown as AsyncIterable<Uint8Array>) {
    await appendFile(target, chunk)
    written += chunk.length
    onProgress(written, Number(headers.get('content-length') ?? -1))
  }
  return target
}

export const getPackageArchiveInfo = async (uri: string): Promise<PackageIdentity | null> =>
  JSON.parse(await readFile(uri, 'utf8'))

export const getInstalledPackageInfo = async (): Promise<PackageIdentity> => installedPackage

export const openInstaller = (uri: string): Promise<void> => systemScreens.installer(uri)

export const openInstallPermissionSettings = (): Promise<void> => systemScreens.installPermission()
