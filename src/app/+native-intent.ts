import { isUsedLink } from '@/services/domain/auth/redirects'

/** Gets the address that opens the app on Android, and returns the one to show in its place. */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string | null {
  if (!isUsedLink(path)) return path
  return initial ? '/' : null
}
