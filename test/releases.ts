import { settings } from '@/constants/settings'
import { installedPackage } from '@/services/platform/device/installer.node'

import { startStandIn, type StandInAnswer } from './http-stand-in'

/** A package whose length is announced. */
export function aPackage(over: object = {}): StandInAnswer {
  const body = JSON.stringify({ ...installedPackage, ...over })
  return { body, headers: { 'content-length': String(body.length) } }
}

/** The register's release API from now on. At first it has no release. */
export async function startReleaseApi() {
  const api = await startStandIn(() => ({ status: 404 }))
  settings.releaseApiUrl = ` ${api.url}// `
  return {
    ...api,
    publish(over: object = {}, file: StandInAnswer | Promise<StandInAnswer> = aPackage()) {
      const release = {
        version: '2.1.0',
        url: `${api.url}/file`,
        fileName: 'a.apk',
        size: 0,
        updatedAt: null,
        ...over,
      }
      api.answerWith(({ path }) => (path === '/file' ? file : { body: release }))
      return release
    },
  }
}

export type ReleaseApi = Awaited<ReturnType<typeof startReleaseApi>>
