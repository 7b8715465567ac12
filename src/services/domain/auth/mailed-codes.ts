import { supabase } from '@/services/platform/supabase'
import { codeOf } from '@/utils/errors'

// Each of these fails with the backend's refusal.

export type CodePurpose = 'signup' | 'recovery'

/**
 * For a new account and for a recovery. The service's own way to repeat a sign-up code sends nothing to an address that
 * is confirmed by now, and reports a success.
 */
export async function requestCode(email: string): Promise<void> {
  const { error } = await supabase.auth.signInWithOtp({ email, options: { shouldCreateUser: false } })
  if (error) throw error
}

/** Signs the user in, and gives their id. */
export async function verifyMailedCode(email: string, token: string, purpose: CodePurpose): Promise<string> {
  const type = purpose === 'signup' ? 'email' : 'recovery'
  const { data, error } = await supabase.auth.verifyOtp({ email, token, type })
  // An address that was never confirmed is mailed its sign-up code in place of a recovery code.
  if (purpose === 'recovery' && codeOf(error) === 'otp_expired')
    return verifyMailedCode(email, token, 'signup')
  if (error) throw error
  if (!data.session) throw new Error('Failed to verify OTP. Please try again.')
  return data.session.user.id
}
