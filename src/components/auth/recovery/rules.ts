/*
 * Turns what the user typed, and what the auth service threw, into sentences for the recovery
 * screens. The validators stop at the first broken rule. The explainers accept a failure of
 * unknown type and sort it by its error type, its code or its message.
 */
import { isAuthRetryableFetchError } from '@supabase/supabase-js'

import { EMAIL_PATTERN } from '@/services/domain/auth/accounts'
import { codeOf, messageOf } from '@/utils/errors'

// Each check returns a message for the user, empty when there is nothing to say.

const SHORTEST_PASSWORD = 6

export function validateInput(text: string): string {
  if (!text) return 'Email is required.'
  if (EMAIL_PATTERN.test(text)) return ''
  // Only chooses the wording: "+255 754 210336" looks like a phone number and "asha" does not, but
  // both are refused.
  return /^[+0-9][0-9 ()-]*$/.test(text)
    ? 'The instructions are sent by email. Please enter your email address.'
    : 'Please enter a valid email address.'
}

export function validateNewPassword(text: string): string {
  if (!text) return 'Password is required.'
  // The 6 is written out in both password messages, so it has to change together with
  // SHORTEST_PASSWORD.
  return text.length < SHORTEST_PASSWORD ? 'Password must be at least 6 characters long.' : ''
}

/** On the screen that a mailed link opens. */
export function validateLinkPassword(text: string): string {
  if (!text) return 'Password is required'
  return text.length < SHORTEST_PASSWORD ? 'Password must be at least 6 characters' : ''
}

export function validateConfirmation(text: string, password: string): string {
  if (!text) return 'Please confirm your password.'
  return text === password ? '' : 'Passwords do not match.'
}

export function explainRequestFailure(failure: unknown): string {
  if (isAuthRetryableFetchError(failure)) return 'An unexpected error occurred. Please try again.'
  // For an unknown address, the service answers that it may not create the account.
  const isUnknown = codeOf(failure) === 'otp_disabled' || /(user|email) not found/i.test(messageOf(failure))
  return isUnknown ? 'No account found with this email address.' : 'An error occurred. Please try again.'
}

export function explainVerifyFailure(failure: unknown): string {
  const fallback = 'Failed to verify OTP. Please try again.'
  // Other refusals reach the user in the service's own words, such as "Token has expired or is
  // invalid".
  return isAuthRetryableFetchError(failure) ? fallback : messageOf(failure, fallback)
}

export function explainResendFailure(failure: unknown): string {
  const message = messageOf(failure, 'Failed to resend OTP. Please try again.')
  // These tests are case-sensitive, and the first match wins; a message that matches none is shown
  // unchanged.
  if (message.includes('rate limit')) return 'Too many requests. Please wait a moment before trying again.'
  if (message.includes('invalid email')) return 'Invalid email address. Please check and try again.'
  if (message.includes('network') || isAuthRetryableFetchError(failure))
    return 'Network error. Please check your connection and try again.'
  return message
}
