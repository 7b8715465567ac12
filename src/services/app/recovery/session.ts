import { isAuthApiError, isAuthSessionMissingError, type Session } from '@supabase/supabase-js'

import { supabase } from '@/services/platform/supabase'

const EXPIRY_MARGIN_MS = 300_000

export const expiresSoon = ({ expires_at }: Pick<Session, 'expires_at'>): boolean =>
  expires_at !== undefined && expires_at * 1000 - Date.now() < EXPIRY_MARGIN_MS

/** The session of an offline start has nothing to be renewed with: the sync run brings back the real one. */
export const needsRenewal = (session: Session): boolean =>
  Boolean(session.refresh_token) && expiresSoon(session)

/** The auth service has answered, and said no. The client drops an expired session that was refused before. */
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
