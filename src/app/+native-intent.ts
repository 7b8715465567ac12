import { isUsedLink } from '@/services/domain/auth/redirects'

/** Hears on Android which address opens the app, and gives the one to show in its place. */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string | null {
  if (!isUsedLink(path)) return path
  return initial ? '/' : null
}
