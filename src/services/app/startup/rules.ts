import type { AppInitState, StartupReadiness } from '@/types/startup'

interface InitializationQuestion {
  trigger: 'authenticated-session' | 'foreground'
  authenticated: boolean
  initState: AppInitState
  currentUserId: string | null
  /** Whose load last completed. */
  loadedUserId: string | null
  /** Whose load is being prepared or is running. */
  activeInitializationUserId: string | null
}

/** A session starts a load once; only another user's session interrupts one or replaces its outcome. */
export function shouldEnterUnifiedInitialization(asked: InitializationQuestion): boolean {
  if (!asked.authenticated) return false
  if (asked.trigger === 'foreground') return asked.initState === 'ready'
  switch (asked.initState) {
    case 'waiting-auth':
      return true
    case 'loading-data':
      return asked.currentUserId !== asked.activeInitializationUserId
    case 'ready':
      return asked.currentUserId !== asked.loadedUserId
    default:
      return false
  }
}

interface QueueQuestion {
  authenticated: boolean
  initState: AppInitState
  loadingScreenActive: boolean
}

/** After a return to the foreground during a load, a resume load follows that load. */
export const shouldQueueForegroundInitialization = (asked: QueueQuestion): boolean =>
  asked.authenticated && (asked.initState === 'loading-data' || asked.loadingScreenActive)

interface LocationQuestion {
  locationCount: number
  hasValidPersistedLocation: boolean
  signInVersion: number
  handledSignInVersion: number
}

/** A restored session goes on where it was; whoever has just signed in chooses. */
export const shouldPromptForLocationSelection = (asked: LocationQuestion): boolean =>
  asked.locationCount > 1 &&
  (asked.signInVersion > asked.handledSignInVersion || !asked.hasValidPersistedLocation)

const REQUIRED = ['profile', 'categories', 'items', 'units', 'discounts', 'team'] as const

/** The register sells without departments and customers, but not without the rest. */
export const isStartupReady = (readiness: StartupReadiness): boolean =>
  REQUIRED.every((dataset) => readiness[dataset] === 'cached' || readiness[dataset] === 'fresh')

/** The device may be wrong about being offline. An offline mode that the user has switched on is respected. */
export const shouldAttemptOnlineAfterOfflineCacheMiss = (isForcedOffline: boolean): boolean =>
  !isForcedOffline
