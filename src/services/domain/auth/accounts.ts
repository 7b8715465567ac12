import { supabase } from '@/services/platform/supabase'

export interface UserExistenceResult {
  exists: boolean
  /** Only when the answer stays open. */
  error?: string
}

export const normalizeEmail = (text: string): string => text.trim().toLowerCase()

export const isValidEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim())

/** Never fails, and never sends a mail to find out. */
export async function checkUserExists(email: string): Promise<UserExistenceResult> {
  const args = { email_input: normalizeEmail(email) }
  let answer = await supabase.rpc('check_user_exists_simple', args)
  if (answer.error) answer = await supabase.rpc('check_user_exists', args)
  if (typeof answer.data === 'boolean') return { exists: answer.data }
  console.warn('[checkUserExists] The backend does not tell:', answer.error?.message)
  return { exists: false, error: 'Unable to verify email address.' }
}

export type Registration = 'exists' | 'needs-code' | 'signed-in' | 'unclear'

/** Fails with the backend's refusal. */
export async function registerAccount(email: string, password: string): Promise<Registration> {
  if ((await checkUserExists(email)).exists) return 'exists'
  const { data, error } = await supabase.auth.signUp({ email, password })
  if (error && /already (been )?registered/.test(error.message)) return 'exists'
  if (error) throw error
  if (!data.user) return 'unclear'
  if (data.session) return 'signed-in'
  // For an address that is taken the service makes up a user without an identity, and sends no code.
  return data.user.identities?.length === 0 ? 'exists' : 'needs-code'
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

/** Of whoever is signed in. */
export async function changePassword(password: string): Promise<void> {
  const { error } = await supabase.auth.updateUser({ password })
  if (error) throw error
}
