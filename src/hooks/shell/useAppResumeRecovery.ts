/*
 * Keeps the moment of leaving in a ref, so marking it causes no redraw, and hands it to the resume
 * recovery. The caller has to mark the departure before it asks for the duration or recovers.
 */
import type { Session } from '@supabase/supabase-js'
import { useRef } from 'react'

import { runAppReconnectRecovery, runAppResumeRecovery, timeAwaySince } from '@/services/app/recovery/run'

interface SignedIn {
  userId?: string | null
  session?: Session | null
}

/** Remembers when the app last left the foreground, and starts the recoveries of whoever is signed in. */
export function useAppResumeRecovery({ userId, session }: SignedIn) {
  const backgroundedAt = useRef<number | null>(null)
  // Without both a user and a session this is null, and both recoveries then resolve without
  // starting anything.
  const request = userId && session ? { userId, session } : null
  return {
    markBackgrounded() {
      backgroundedAt.current = Date.now()
    },
    getBackgroundDurationMs: () => timeAwaySince(backgroundedAt.current),
    recoverFromBackground: async () =>
      request && runAppResumeRecovery({ ...request, backgroundedAt: backgroundedAt.current }),
    recoverAfterReconnect: async () => request && runAppReconnectRecovery(request),
  }
}
