import { isAuthApiError, isAuthSessionMissingError, type Session } from '@supabase/supabase-js'

import { supabase } from '@/services/platform/supabase'

const EXPIRY_MARGIN_MS = 300_000

/** True also with more time left than the session ever had: the device's clock was set back, and it may have ended. */
export function expiresSoon({ expires_at, expires_in }: Pick<Session, 'expires_at' | 'expires_in'>): boolean {
  if (expires_at === undefined) return false
  const left = expires_at * 1000 - Date.now()
  return left < EXPIRY_MARGIN_MS || left > expires_in * 1000 + EXPIRY_MARGIN_MS
}

/** The session of an offline start has no refresh token: the sync run restores the real one. */
export const needsRenewal = (session: Session): boolean =>
  Boolean(session.refresh_token) && expiresSoon(session)

/** The auth service has refused the session, now or before: the client drops a refused session once it has expired. */
export const isSessionRefused = (error: unknown): boolean =>
  isAuthSessionMissingError(error) || (isAuthApiError(error) && error.status < 500)

/** The session to go on with. The change feeds get its token. */
export async function fetchSession(renew: boolean): Promise<Session> {
  const { data, error } = await (renew ? supabase.auth.refreshSession() : supabase.auth.getSession())
  if (error) throw error
  if (!data.session) {
    throw new Error(renew ? 'Session refresh did not return a session' : 'No active session after resume')
  }
  supabase.realtime
    .setAuth(data.session.access_token)
    .catch((reason) => console.warn('[RecoveryOrchestrator] Realtime did not take the token:', reason))
  return data.session
}
