/*
 * Asks the release API for the latest release and turns the answer into a checked AppRelease, null
 * or an error with a readable message. The schema both checks the fields and rewrites the version
 * to its normal form, so the download names its file after that form.
 */
import { z } from 'zod'

import { settings } from '@/constants/settings'
import { normalizeAppVersion } from '@/utils/app-version'

export const appReleaseSchema = z.object({
  version: z
    .string()
    .min(1)
    .transform((value, context) => {
      // When no version comes back, the added issue fails the parse with its own message, and
      // z.NEVER only satisfies the return type.
      const version = normalizeAppVersion(value)
      if (version) return version
      context.addIssue(`Invalid app version "${value}". Use semantic versions like 2.0.1.`)
      return z.NEVER
    }),
  url: z.url(),
  fileName: z.string().min(1),
  size: z.number().nonnegative().nullable(),
  updatedAt: z.string().nullable(),
})

export type AppRelease = z.infer<typeof appReleaseSchema>

const refusalSchema = z.object({ error: z.string().min(1) })

export function getAdminApiUrl(): string {
  // Trailing slashes are cut because the path brings its own. A value of only spaces and slashes
  // ends up empty.
  const url = settings.releaseApiUrl.trim().replace(/\/+$/, '')
  if (!url) throw new Error('EXPO_PUBLIC_RELEASE_API_URL is not configured for this build.')
  return url
}

/** Null when none is published. */
export async function fetchLatestPosRelease(signal?: AbortSignal): Promise<AppRelease | null> {
  const response = await fetch(`${getAdminApiUrl()}/api/apks/user/latest`, {
    headers: { Accept: 'application/json' },
    credentials: 'omit',
    signal,
  })
  if (response.status === 404) return null
  if (!response.ok) {
    // A body that is not JSON becomes null and fails the schema, which leaves the status to supply
    // the message.
    const refusal = refusalSchema.safeParse(await response.json().catch(() => null))
    throw new Error(refusal.data?.error ?? `Update check failed with HTTP ${response.status}.`)
  }

  const release = appReleaseSchema.safeParse(await response.json())
  if (release.success) return release.data
  throw new Error(
    release.error.issues.find(({ path }) => path.includes('version'))?.message ??
      'The published update metadata is invalid. Re-upload the APK with a version like 2.0.1.',
  )
}
