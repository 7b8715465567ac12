import { supabase } from '@/services/platform/supabase'
import { codeOf } from '@/utils/errors'

import { requestCode } from './mailed-codes'

export interface UserExistenceResult {
  exists: boolean
  /** Set when the backend does not tell. */
  error?: string
}

export const normalizeEmail = (text: string): string => text.trim().toLowerCase()

export const EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export const isValidEmail = (text: string): boolean => EMAIL_PATTERN.test(text.trim())

/** Never fails, and never sends a mail to find out. */
export async function checkUserExists(email: string): Promise<UserExistenceResult> {
  const args = { email_input: normalizeEmail(email) }
  let answer = await supabase.rpc('check_user_exists_simple', args)
  if (answer.error) answer = await supabase.rpc('check_user_exists', args)
  if (typeof answer.data === 'boolean') return { exists: answer.data }
  console.warn('[checkUserExists] The backend does not tell:', answer.error?.message)
  return { exists: false, error: 'Unable to verify email address.' }
}

const TOO_MANY_REQUESTS = 429

export type Registration = 'exists' | 'needs-code' | 'signed-in' | 'unclear'

/** Of a sign-up that was begun here, until its address is confirmed. In memory only. */
let pendingSignUp: { email: string; password: string; isRepeated: boolean } | null = null

export const isSigningUp = (email: string): boolean => pendingSignUp?.email === email

/** Fails with the backend's refusal. */
export async function registerAccount(email: string, password: string): Promise<Registration> {
  // An address may exist only from a sign-up whose code was never entered: then `signUp` mails a new code.
  const found = await checkUserExists(email)
  const { data, error } = await supabase.auth.signUp({ email, password })
  if (error) {
    const isTaken = /already (been )?registered/.test(error.message)
    if (isTaken || (found.exists && error.status !== TOO_MANY_REQUESTS)) return 'exists'
    throw error
  }
  if (!data.user) return 'unclear'
  if (data.session) return 'signed-in'
  // For an address that is taken the service makes up a user without an identity, and sends no code.
  if (data.user.identities?.length === 0) return 'exists'
  pendingSignUp = { email, password, isRepeated: found.exists || Boolean(found.error) }
  return 'needs-code'
}

/** For somebody who signs in, with the right password, to an account whose code was never entered. */
export async function resumeSignUp(email: string, password: string): Promise<void> {
  await requestCode(email).catch((error: unknown) => {
    // The last one was mailed less than a minute ago.
    if (codeOf(error) !== 'over_email_send_rate_limit') throw error
  })
  pendingSignUp = { email, password, isRepeated: false }
}

/** The link of the sign-up mail confirms the address too, on whatever device, and uses up the code. */
export async function signInIfConfirmed(email: string): Promise<boolean> {
  if (pendingSignUp?.email !== email) return false
  const { password } = pendingSignUp
  return !(await supabase.auth.signInWithPassword({ email, password })).error
}

/**
 * Call it after the sign-up code. The service stores the password of the first sign-up, which anybody can begin for
 * this address. What counts is the password of the person who has entered the code.
 */
export async function applyChosenPassword(email: string): Promise<void> {
  const attempt = pendingSignUp
  pendingSignUp = null
  if (attempt?.email !== email || !attempt.isRepeated) return
  await changePassword(attempt.password).catch((error: unknown) => {
    if (codeOf(error) !== 'same_password') throw error
  })
}

export async function sendPasswordReset(
  email: string,
  redirectTo: string,
): Promise<{ success: boolean; error?: string }> {
  try {
    const { error } = await supabase.auth.resetPasswordForEmail(normalizeEmail(email), { redirectTo })
    return error ? { success: false, error: error.message } : { success: true }
  } catch (error) {
    console.error('Error sending password reset:', error)
    return { success: false, error: 'Failed to send password reset email.' }
  }
}

/** The backend ends all other sessions, and each register notices when it renews its own. */
export const PASSWORD_CHANGED =
  'Your password has been updated successfully. Every other register asks for it within the hour.'

/** Of whoever is signed in. */
export async function changePassword(password: string): Promise<void> {
  const { error } = await supabase.auth.updateUser({ password })
  if (error) throw error
}
