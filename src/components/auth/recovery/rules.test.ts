/*
 * Runs the recovery helpers as plain functions, with neither a screen nor a backend. The tables
 * cover the address check, the wording of a failed resend, and how typed, deleted or pasted text
 * changes the code cells.
 */
import { AuthRetryableFetchError } from '@supabase/supabase-js'

import { enterCode } from './code'
import { explainResendFailure, validateInput } from './rules'

test.each([
  { text: 'asha@example.com', says: '' },
  { text: '0754210336', says: 'The instructions are sent by email. Please enter your email address.' },
  { text: '+255 754 210336', says: 'The instructions are sent by email. Please enter your email address.' },
  { text: 'asha', says: 'Please enter a valid email address.' },
])('a reset for "$text" says "$says"', ({ text, says }) => expect(validateInput(text)).toBe(says))

// The match is case-sensitive, so "Rate Limit" comes back as it is. The retryable error is known
// by its type, as "Failed to fetch" does not contain "network".
test.each([
  [new Error('email rate limit exceeded'), 'Too many requests. Please wait a moment before trying again.'],
  [new Error('Rate Limit'), 'Rate Limit'],
  [
    new AuthRetryableFetchError('Failed to fetch', 0),
    'Network error. Please check your connection and try again.',
  ],
  [new Error(''), 'Failed to resend OTP. Please try again.'],
])('a resend that fails with "%s"', (failure, text) => expect(explainResendFailure(failure)).toBe(text))

test.each([
  { why: 'a digit moves on', before: '1_____', index: 1, text: '2', after: '12____', next: 2 },
  { why: 'the last one stays', before: '12345_', index: 5, text: '6', after: '123456', next: 5 },
  { why: 'typed behind a digit', before: '123___', index: 1, text: '29', after: '193___', next: 2 },
  { why: 'typed before a digit', before: '123___', index: 1, text: '92', after: '193___', next: 2 },
  { why: 'deleted', before: '123___', index: 1, text: '', after: '1_3___', next: 1 },
  { why: 'pasted into any cell', before: '9_____', index: 3, text: '123 456', after: '123456', next: 5 },
])('code cells: $why', ({ before, index, text, after, next }) => {
  // An underscore stands for an empty cell: "1_3___" becomes "1", "", "3" and three more empty
  // ones.
  const cellsOf = (code: string) => [...code].map((cell) => cell.replace('_', ''))
  expect(enterCode(cellsOf(before), index, text)).toEqual({ cells: cellsOf(after), next })
})
