import { isAuthRetryableFetchError } from '@supabase/supabase-js'

import { checkUserExists, EMAIL_PATTERN } from '@/services/domain/auth/accounts'
import { outageReasonOf, messageOf } from '@/utils/errors'

// Each check returns a message for the field, empty when there is nothing to say.

/** Takes e-mail addresses only. */
export function validateEmailOrPhone(text: string): string {
  if (!text) return 'Email is required.'
  return EMAIL_PATTERN.test(text) ? '' : 'Please enter a valid email address.'
}

export const validatePassword = (text: string): string => (text ? '' : 'Password is required.')

/** Why a sign-in with a password failed, and what to do about it. */
export async function explainFailure(failure: unknown, email: string): Promise<string> {
  if (isAuthRetryableFetchError(failure))
    return outageReasonOf(failure) ?? 'The server cannot be reached. Check your connection and try again.'
  if (messageOf(failure) !== 'Invalid login credentials') return 'An error occurred. Please try again.'
  // The service refuses an unknown address in the same way.
  const { exists, error } = await checkUserExists(email)
  return !exists && !error
    ? 'There is no account with this email. Please check the address.'
    : 'Incorrect password. Please try again.'
}
