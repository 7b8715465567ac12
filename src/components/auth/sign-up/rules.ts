import { isAuthError, isAuthRetryableFetchError } from '@supabase/supabase-js'

import { isValidEmail } from '@/services/domain/auth/accounts'

const SHORTEST_PASSWORD = 8
const INVALID_EMAIL = 'Please enter a valid email address.'

export function validateEmail(text: string): string {
  if (!text) return 'Email is required.'
  return isValidEmail(text) ? '' : INVALID_EMAIL
}

export function validatePassword(text: string): string {
  if (!text) return 'Password is required.'
  return text.length < SHORTEST_PASSWORD ? 'Your password should have 8+ characters.' : ''
}

export const isFilledIn = (email: string, password: string): boolean =>
  email.trim() !== '' && password.trim().length >= SHORTEST_PASSWORD

interface Refusal {
  /** Missing when the message is about the whole form. */
  field?: 'email' | 'password'
  text: string
}

const REFUSALS: [RegExp, Refusal][] = [
  [/Invalid email/, { field: 'email', text: INVALID_EMAIL }],
  [
    /Password should be at least/,
    { field: 'password', text: 'Password should be at least 6 characters long.' },
  ],
  [
    /Signup is disabled/,
    { text: 'New account creation is currently disabled. Please contact support for assistance.' },
  ],
  [
    /Email rate limit exceeded/i,
    { text: 'Too many signup attempts. Please wait a few minutes before trying again.' },
  ],
]

export function explainRefusal(failure: unknown): Refusal {
  if (!isAuthError(failure) || isAuthRetryableFetchError(failure))
    return { text: 'An unexpected error occurred. Please check your internet connection and try again.' }
  const { message } = failure as Error
  return (
    REFUSALS.find(([words]) => words.test(message))?.[1] ?? { text: `Failed to create account: ${message}` }
  )
}
