/*
 * Checks the messages of the sign-in form: first the address rule, then the explanation of failed
 * sign-ins. Each failure case sets up its situation in `find` and returns an address. The shared
 * body signs in there with the wrong password and passes the error on to explainFailure.
 */
import '@test/register-settings'

import { randomUUID } from 'node:crypto'

import { anonymous, signUpOwner } from '@test/backend'
import { supabase } from '@/services/platform/supabase'

import { explainFailure, validateEmailOrPhone } from './sign-in-rules'

const password = 'wrong horse'
beforeAll(() => void jest.spyOn(console, 'error').mockImplementation())

test.each([
  { text: 'asha@example.com', message: '' },
  { text: '', message: 'Email is required.' },
  { text: '0740000000', message: 'Please enter a valid email address.' },
  { text: 'asha@example', message: 'Please enter a valid email address.' },
  { text: ' asha@example.com', message: 'Please enter a valid email address.' },
])('"$text" as an address', ({ text, message }) => {
  expect(validateEmailOrPhone(text)).toBe(message)
})

const unknown = () => `${randomUUID()}@example.com`

test.each([
  {
    why: 'a wrong password',
    find: async () => (await signUpOwner()).email,
    message: 'Incorrect password. Please try again.',
  },
  {
    why: 'an address without an account',
    find: async () => unknown(),
    message: 'There is no account with this email. Please check the address.',
  },
  {
    why: 'a backend out of reach',
    async find() {
      // Fails one request only, which the sign-in uses up; later ones go out as usual.
      jest.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new TypeError('Network request failed'))
      return unknown()
    },
    message: 'The server cannot be reached. Check your connection and try again.',
  },
  {
    why: 'a server that is closed',
    async find() {
      // The sentence about the bill can come only from outageReasonOf, so the client has to report
      // this 402 as a retryable error.
      const closed = Response.json({ message: 'restricted' }, { status: 402 })
      jest.spyOn(globalThis, 'fetch').mockResolvedValueOnce(closed)
      return unknown()
    },
    message: expect.stringMatching(/bill is overdue/),
  },
  {
    why: 'another refusal: the address is not confirmed',
    async find() {
      const email = unknown()
      // Signed up with the very password that is tried later, so the missing confirmation is the
      // reason for the refusal.
      await anonymous().auth.signUp({ email, password })
      return email
    },
    message: 'An error occurred. Please try again.',
  },
])('$why is told apart', async ({ find, message }) => {
  const email = await find()
  const { error } = await supabase.auth.signInWithPassword({ email, password })
  expect(await explainFailure(error, email)).toEqual(message)
})
