import { createStore } from 'zustand/vanilla'

import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { isAppInForeground } from '@/services/platform/device/app-state'
import { appEvents } from '@/services/platform/events'
import { findStoredSession } from '@/services/platform/stored-session'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useRecoveryStore } from '@/store/useRecoveryStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { Location } from '@/types/location'
import type { AppRecoveryResult } from '@/types/recovery'
import type { AppInitState } from '@/types/startup'

import {
  decidePosPolicyAtReady,
  type PosPolicyScene,
  preparePosPolicy,
} from '@/services/app/pos-policy-service/checks'
import { clearPosPolicyContext } from '@/services/app/pos-policy-service'
import { messageOf } from '@/utils/errors'
import { initializeCoreServices } from './core'
import { createLocationFinder, type LocationDecision } from './location-finder'
import type { StartupPreloadResult } from './preload'
import { shouldEnterUnifiedInitialization, shouldQueueForegroundInitialization } from './rules'
import { createTimingMarks } from './timing'

/** What the providers around the start-up tell it. */
export interface StartupSurroundings {
  /** It is known whether somebody is signed in. */
  isAuthInitialized: boolean
  userId: string | null
  locationId: string | null
  signInVersion: number
  /** A new user fills in the business profile: there is nothing to load yet. */
  isOnboarding: boolean
  /** The screen of a mailed link or code is open. It leads on by itself. */
  isFollowingLink: boolean
  isOnline: boolean
  /** A cover is on the screen: the start-up's own, or that of a change of location. */
  loadingScreenActive: boolean
  /** False when the user stays signed in. */
  signOut: () => Promise<boolean>
  setForceOffline: (value: boolean) => void
}

type Recover = () => Promise<Pick<AppRecoveryResult, 'success' | 'mode' | 'error'> | null>

export interface Startup {
  initState: AppInitState
  error: string | null
  retryCount: number
  /** A "resume" load comes after a long time in the background. */
  loadMode: 'startup' | 'resume'
  loadLocationId: string | null
  /** All is loaded; the sale screen draws itself beneath the cover. */
  isHandingOff: boolean
  loadedUserId: string | null
  activeInitializationUserId: string | null
  /** The refresh that is still to come when the register opened from its cache. */
  pendingRefreshPlanSource: 'startup-swr' | 'resume' | null
  /** A resume load waits for the end of the current load. */
  foregroundResumeQueued: boolean
  /** The network has returned, and its recovery has not begun. */
  reconnectRecoveryQueued: boolean
}

const initialState: Startup = {
  initState: 'initializing',
  error: null,
  retryCount: 0,
  loadMode: 'startup',
  loadLocationId: null,
  isHandingOff: false,
  loadedUserId: null,
  activeInitializationUserId: null,
  pendingRefreshPlanSource: null,
  foregroundResumeQueued: false,
  reconnectRecoveryQueued: false,
}

const nobody: StartupSurroundings = {
  isAuthInitialized: false,
  userId: null,
  locationId: null,
  signInVersion: 0,
  isOnboarding: false,
  isFollowingLink: false,
  isOnline: false,
  loadingScreenActive: false,
  signOut: async () => true,
  setForceOffline: () => undefined,
}

export type StartupMachine = ReturnType<typeof createStartupMachine>

/** Takes the register from the first picture to the sale screen, and back when its user signs out. */
export function createStartupMachine() {
  const timing = createTimingMarks()
  const finder = createLocationFinder()
  const state = createStore<Startup>(() => initialState)
  const { getState: get, setState: set } = state

  /** Each change brings another object. */
  let around = nobody
  /** Raised when an initialization starts and when the session ends. An earlier step that finds it changed stops. */
  let generation = 0
  let isCoreReady = false
  let isSigningOut = false
  let recoverSession: Recover = async () => null

  // Core

  async function initializeApp(): Promise<void> {
    timing.restart()
    try {
      set({ initState: 'database-setup' })
      await initializeCoreServices({ setForceOffline: around.setForceOffline, mark: timing.mark })
      isCoreReady = true
      timing.mark('coreServicesReady')
      set({ initState: 'waiting-auth' })
      followSession()
    } catch (error) {
      console.error('App initialization failed:', error)
      set({ initState: 'error', error: messageOf(error, 'Initialization failed') })
    }
  }

  // Session

  function follow(surroundings: StartupSurroundings): void {
    // The last location is kept: a sign-out has emptied the stores by now, and its policy has to be cleared.
    around = { ...surroundings, locationId: surroundings.locationId ?? around.locationId }
    followSession()
    replayQueuedResume()
  }

  function followSession(): void {
    const { isAuthInitialized, userId, isOnboarding, isFollowingLink } = around
    const { initState, loadedUserId, activeInitializationUserId } = get()
    if (!isAuthInitialized || !isCoreReady) return
    if (!userId) {
      void followSignOut()
    } else if (isSigningOut || (initState === 'waiting-auth' && activeInitializationUserId === userId)) {
      // Under way already
    } else if (isOnboarding) {
      if (initState === 'ready') return
      console.log('[AppInitializer] New user or onboarding loading – skipping initial data preload')
      set({ initState: 'ready', loadedUserId: userId })
    } else if (
      !isFollowingLink &&
      shouldEnterUnifiedInitialization({
        trigger: 'authenticated-session',
        authenticated: true,
        initState,
        currentUserId: userId,
        loadedUserId,
        activeInitializationUserId,
      })
    ) {
      void chooseLocation(userId)
    }
  }

  /** The stored session decides: somebody may have signed in again meanwhile, in this or another tab. */
  async function followSignOut(): Promise<void> {
    const asked = around
    const { loadedUserId, activeInitializationUserId } = get()
    const stored = await findStoredSession().catch((error: unknown) => {
      console.error('[AppInitializer] Session recheck failed:', messageOf(error))
      return null
    })
    // The next change was followed already.
    if (asked !== around) return
    if (stored && stored.user.id === (activeInitializationUserId ?? loadedUserId)) return
    if (loadedUserId && asked.locationId) {
      clearPosPolicyContext(loadedUserId, asked.locationId).catch((error) =>
        console.error('[AppInitializer] Failed to clear POS policy context:', error),
      )
    }
    usePosRuntimePolicyStore.getState().clearPolicyContext()
    generation++
    set({ ...initialState, initState: 'waiting-auth' })
  }

  /** Nothing may be loaded while the sign-out sends and clears data: the splash stays until it has ended. */
  async function signOut(): Promise<boolean> {
    isSigningOut = true
    set({ initState: 'waiting-auth', activeInitializationUserId: null })
    try {
      return await around.signOut()
    } finally {
      isSigningOut = false
    }
  }

  // Location

  async function chooseLocation(userId: string): Promise<void> {
    const mine = ++generation
    set({ initState: 'waiting-auth', activeInitializationUserId: userId })
    const remembered = useLocationStore.getState().currentLocation
    try {
      await finder.readList(remembered, userId, around.signInVersion)
      if (mine === generation) carryOut(finder.decide(remembered, around))
    } catch (error) {
      if (mine !== generation) return
      console.error('[AppInitializer] Failed to initialize location:', error)
      startLoad(null)
    }
  }

  function carryOut(decision: LocationDecision): void {
    if (decision.next === 'load') startLoad(decision.locationId)
    else if (decision.next === 'ask') set({ initState: 'select-location', loadLocationId: null })
    else set({ initState: 'error', error: decision.error, activeInitializationUserId: null })
  }

  function selectLocation(location: Location): void {
    useLocationStore.getState().setCurrentLocation(location)
    startLoad(location.id)
  }

  async function cancelLocationChoice(): Promise<void> {
    if (!(await signOut())) set({ initState: 'select-location' })
  }

  // Load

  function startLoad(locationId: string | null, loadMode: Startup['loadMode'] = 'startup'): void {
    set({
      initState: 'loading-data',
      loadMode,
      loadLocationId: locationId ?? getCurrentLocationId(),
      isHandingOff: false,
      activeInitializationUserId: around.userId,
    })
  }

  /** Runs beneath the loading cover, before the load. */
  async function prepareDataLoad(): Promise<{ success: boolean; error?: string }> {
    const { loadMode, loadLocationId } = get()
    await preparePosPolicy({ userId: around.userId, locationId: loadLocationId })
    if (loadMode === 'startup') return { success: true }
    const recovery = await recoverSession()
    if (recovery && !recovery.success && recovery.mode === 'auth-recovery') {
      console.warn('[AppInitializer] Resume session expired; returning to authentication')
      void signOut().then((hasLeft) => hasLeft || followSession())
    }
    return recovery ?? { success: true }
  }

  function completeDataLoad(success: boolean, result: StartupPreloadResult): void {
    const { userId, isOnline } = around
    const { loadMode } = get()
    if (!success) {
      const error = result.error || result.recoveryError || 'Failed to load application data'
      console.error('[AppInitializer] Data loading failed:', error)
      set({ initState: 'error', error, activeInitializationUserId: null })
      return
    }
    if (isQueuedResumeDue()) {
      // Counts as a new attempt: the cover then starts again, even if this was a resume load too.
      set(({ retryCount }) => ({ retryCount: retryCount + 1 }))
      startResumeLoad()
      return
    }
    const recovery = useRecoveryStore.getState()
    if (result.degraded) {
      recovery.enterDegradedMode(
        result.recoveryError || 'Using verified cached data while the POS reconnects.',
      )
    } else recovery.clearDegradedMode()
    const refresh = loadMode === 'resume' ? 'resume' : 'startup-swr'
    set({
      initState: 'ready',
      loadMode: 'startup',
      loadedUserId: userId,
      activeInitializationUserId: null,
      pendingRefreshPlanSource: result.hydratedFromCache ? refresh : null,
    })
    void decidePosPolicyAtReady({ userId, isOnline, initState: 'ready' }, result.degraded === true)
    announceReady(userId, loadMode)
    if (userId && isOnline && !finder.isListFresh()) void checkLocation(userId)
  }

  function announceReady(userId: string | null, loadMode: Startup['loadMode']): void {
    timing.markReady({ userId, locationId: get().loadLocationId })
    const payload = { userId: userId ?? 'unknown', timestamp: Date.now() }
    const isResumeRecovery = loadMode === 'resume'
    appEvents.emit('app_initialization_complete', { ...payload, isResumeRecovery })
    if (isResumeRecovery) {
      appEvents.emit('app_resume_recovery_complete', {
        ...payload,
        mode: 'unified-initialization',
        scope: 'full',
        success: true,
      })
    }
  }

  /** After a start from the cache: the location may have been changed or deleted since. */
  async function checkLocation(userId: string): Promise<void> {
    const mine = generation
    await useLocationStore.getState().loadLocations(userId)
    if (mine !== generation || get().initState !== 'ready') return
    const decision = finder.checkCurrent(around)
    if (decision) carryOut(decision)
  }

  // Resume and reconnect

  /** After a long time in the background everything is loaded again. `recover` renews the session first. */
  function requestResumeLoad(recover: Recover): void {
    const { userId, loadingScreenActive, isOnboarding } = around
    // There is nothing to load yet, and the cover would take the wizard away with all that was typed into it.
    if (isOnboarding) return
    recoverSession = recover
    const asked = { ...get(), trigger: 'foreground', currentUserId: userId, loadingScreenActive } as const
    if (
      shouldEnterUnifiedInitialization({ ...asked, authenticated: userId !== null && !loadingScreenActive })
    ) {
      startResumeLoad()
    } else if (shouldQueueForegroundInitialization({ ...asked, authenticated: userId !== null })) {
      set({ foregroundResumeQueued: true })
    } else console.log('[AppInitializer] Skipping resume recovery: app not ready or user not authenticated')
  }

  /** Also does the work of a queued reconnect. The PIN is asked for: somebody else may be at the register now. */
  function startResumeLoad(): void {
    generation++
    useTeamStore.getState().setTeamPinValidated(false)
    set({ foregroundResumeQueued: false, reconnectRecoveryQueued: false })
    startLoad(null, 'resume')
  }

  const isQueuedResumeDue = () =>
    get().foregroundResumeQueued && around.userId !== null && isAppInForeground()

  function replayQueuedResume(): void {
    if (isQueuedResumeDue() && get().initState === 'ready' && !around.loadingScreenActive) startResumeLoad()
  }

  function queueReconnect(): void {
    if (around.userId) set({ reconnectRecoveryQueued: true })
  }

  function takeQueuedReconnect(): boolean {
    const { reconnectRecoveryQueued } = get()
    set({ reconnectRecoveryQueued: false })
    return reconnectRecoveryQueued
  }

  function takePendingRefreshPlan(): Startup['pendingRefreshPlanSource'] {
    const { pendingRefreshPlanSource } = get()
    set({ pendingRefreshPlanSource: null })
    return pendingRefreshPlanSource
  }

  // Retry

  function retryInitialization(): void {
    set(({ retryCount }) => ({ error: null, retryCount: retryCount + 1 }))
    const { userId } = around
    if (isCoreReady && userId) void chooseLocation(userId)
    else void initializeApp()
  }

  return {
    state,
    getScene: (): PosPolicyScene => ({
      userId: around.userId,
      isOnline: around.isOnline,
      initState: get().initState,
    }),
    initializeApp,
    follow,
    selectLocation,
    cancelLocationChoice,
    prepareDataLoad,
    beginHandoff: () => set({ isHandingOff: true }),
    completeDataLoad,
    requestResumeLoad,
    replayQueuedResume,
    queueReconnect,
    takeQueuedReconnect,
    takePendingRefreshPlan,
    retryInitialization,
  }
}
