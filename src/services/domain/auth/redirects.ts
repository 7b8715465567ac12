import { isAuthRetryableFetchError, type AuthError, type Session, type User } from '@supabase/supabase-js'

import { createAppLink } from '@/services/platform/device/deep-links'
import { kvStorage } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'
import { uuidOf } from '@/utils/uuid-of'

// Links in mails and the passkey pages lead back into the app: with a session, a code for one, or a refusal.

export const AUTH_VERIFY_CALLBACK_PATH = 'callback/verify'
export const AUTH_NEW_PASSWORD_CALLBACK_PATH = 'callback/new-password'

export const createAuthRedirectUrl = (path = AUTH_VERIFY_CALLBACK_PATH): string => createAppLink(path)

/** The parameters may stand in the query, behind "#", or in both. */
function normalizeCallbackUrlForParams(url: string): string {
  const [beforeHash] = url.split('#', 1) as [string]
  return url.replace('#', beforeHash.includes('?') ? '&' : '?')
}

export function getAuthParamsFromUrl(url: string): URLSearchParams {
  const normalized = normalizeCallbackUrlForParams(url)
  const start = normalized.indexOf('?')
  return new URLSearchParams(start < 0 ? '' : normalized.slice(start + 1))
}

export function hasSupabaseAuthParams(url: string): boolean {
  const params = getAuthParamsFromUrl(url)
  const hasTokens = params.has('access_token') && params.has('refresh_token')
  return hasTokens || ['code', 'error', 'error_description'].some((name) => params.has(name))
}

interface SessionAnswer {
  data: { session: Session | null; user: User | null }
  error: AuthError | null
}

const answers = new Map<string, Promise<SessionAnswer>>()

/** The links that were used in this run of the app. Those that were refused may be tried again. */
const asked = new Set<string>()
const USED_KEY = 'used-auth-links'
const MOST_REMEMBERED = 20
const listUsed = () => kvStorage.getList<string>(USED_KEY)

/**
 * Whether the link was used in an earlier run of the app. After Android has ended the app, it starts it again with the
 * link that first opened it. That old link could end today's session, or allow a new password without the old one.
 */
export function isUsedLink(url: string): boolean {
  const params = getAuthParamsFromUrl(url)
  const credential = params.get('code') || params.get('access_token')
  return credential !== null && !asked.has(credential) && listUsed().includes(uuidOf(credential))
}

function noteUse(credential: string): void {
  const others = listUsed().filter((used) => used !== uuidOf(credential))
  kvStorage.setJSON(USED_KEY, [...others, uuidOf(credential)].slice(-MOST_REMEMBERED))
}

/**
 * Each link reaches the app twice, as an address and as a route, but works only once. So the second call gets the first
 * one's answer, unless that was a failure.
 */
function askOnce(credential: string, ask: () => Promise<SessionAnswer>): Promise<SessionAnswer> {
  const earlier = answers.get(credential)
  if (earlier) return earlier
  asked.add(credential)
  const answer = ask()
  const forget = () => answers.delete(credential)
  answer.then(({ error }) => {
    if (error) forget()
    if (!isAuthRetryableFetchError(error)) noteUse(credential)
  }, forget)
  answers.set(credential, answer)
  return answer
}

/** Turns the address into a session of the backend client. Fails with the refusal that the address brings. */
export async function createSessionFromDeepLink(url: string): Promise<SessionAnswer> {
  const params = getAuthParamsFromUrl(url)
  const refusal = params.get('error_description') || params.get('error')
  if (refusal) throw new Error(refusal)

  const code = params.get('code')
  if (code) return askOnce(code, () => supabase.auth.exchangeCodeForSession(code))

  const access_token = params.get('access_token')
  const refresh_token = params.get('refresh_token')
  if (access_token && refresh_token)
    return askOnce(access_token, () => supabase.auth.setSession({ access_token, refresh_token }))

  throw new Error('The authentication callback did not include a session.')
}
