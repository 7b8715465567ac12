/*
 * Pins the decisions of a start as cases: whether a load begins, whether the location is asked
 * for, whether a return to the foreground is queued and whether the data is enough to open. The
 * rules depend on their arguments alone, so no store, database or backend is prepared.
 */
import type { StartupReadiness } from '@/types/startup'

import {
  isStartupReady,
  shouldEnterUnifiedInitialization,
  shouldPromptForLocationSelection,
  shouldQueueForegroundInitialization,
} from './rules'

type Question = Parameters<typeof shouldEnterUnifiedInitialization>[0]

/**
 * A row names only what matters to its case. The test fills in the rest: `ann` is signed in,
 * nothing is loaded and the state is `waiting-auth`.
 */
const questions: (Partial<Question> & { why: string; starts: boolean })[] = [
  { why: 'nobody is signed in', authenticated: false, starts: false },
  { why: 'signed in', starts: true },
  { why: 'the same user', initState: 'loading-data', activeInitializationUserId: 'ann', starts: false },
  { why: 'another user', initState: 'loading-data', activeInitializationUserId: 'bob', starts: true },
  { why: 'the same user', initState: 'ready', loadedUserId: 'ann', starts: false },
  { why: 'another user', initState: 'ready', loadedUserId: 'bob', starts: true },
  { why: 'the person before it decides', initState: 'error', starts: false },
  { why: 'back again', trigger: 'foreground', initState: 'ready', loadedUserId: 'ann', starts: true },
  { why: 'back again', trigger: 'foreground', initState: 'loading-data', starts: false },
]

// `why` is only for the title and is taken out here. The remaining fields are spread last, so they
// replace the defaults.
test.each(questions)('in "$initState" a load starts: $starts ($why)', ({ starts, why: _, ...asked }) => {
  const question: Question = {
    trigger: 'authenticated-session',
    authenticated: true,
    initState: 'waiting-auth',
    currentUserId: 'ann',
    loadedUserId: null,
    activeInitializationUserId: null,
    ...asked,
  }
  expect(shouldEnterUnifiedInitialization(question)).toBe(starts)
})

test.each([
  { why: 'a restored session goes on', locations: 3, exists: true, signIns: 1, asks: false },
  { why: 'signed in just now', locations: 2, exists: true, signIns: 2, asks: true },
  { why: 'its place is gone', locations: 2, exists: false, signIns: 1, asks: true },
  { why: 'there is nothing to choose', locations: 1, exists: false, signIns: 2, asks: false },
])('asks for the location: $asks ($why)', ({ locations, exists, signIns, asks }) => {
  // The handled version stays at 1, so `signIns: 2` means a new sign-in and `signIns: 1` a
  // restored session.
  const question = {
    locationCount: locations,
    hasValidPersistedLocation: exists,
    signInVersion: signIns,
    handledSignInVersion: 1,
  }
  expect(shouldPromptForLocationSelection(question)).toBe(asks)
})

test('a return to the foreground waits for a running load only', () => {
  // `ready` is asked twice, because the loading screen can still be up in that state, and then the
  // return has to wait too.
  const queued = (initState: 'loading-data' | 'select-location' | 'ready', loadingScreenActive = false) =>
    shouldQueueForegroundInitialization({ authenticated: true, initState, loadingScreenActive })
  expect([queued('loading-data'), queued('ready', true), queued('select-location'), queued('ready')]).toEqual(
    [true, true, false, false],
  )
})

test('the register opens without departments and customers, not without staff or units', () => {
  // For a required dataset `skipped` is as bad as `missing`, while `cached` is as good as `fresh`.
  const all: StartupReadiness = {
    profile: 'cached',
    categories: 'fresh',
    departments: 'missing',
    items: 'cached',
    units: 'cached',
    discounts: 'fresh',
    team: 'cached',
    customers: 'skipped',
  }
  expect(isStartupReady(all)).toBe(true)
  expect(isStartupReady({ ...all, team: 'missing' })).toBe(false)
  expect(isStartupReady({ ...all, units: 'skipped' })).toBe(false)
})
