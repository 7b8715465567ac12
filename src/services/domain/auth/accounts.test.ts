import '@test/register-settings'

import { randomUUID } from 'node:crypto'

import { answerInstead, aRefusal } from '@test/answer-instead'
import { signUpOwner } from '@test/backend'
import { listMails } from '@test/mailbox'

import { checkUserExists, isValidEmail, registerAccount } from './accounts'

const SIMPLE = 'POST /rest/v1/rpc/check_user_exists_simple'
const FULL = 'POST /rest/v1/rpc/check_user_exists'

afterEach(() => jest.restoreAllMocks())

test.each([
  [' Asha@Example.com ', true],
  ['asha@example..com', true],
  ['as ha@example.com', false],
  ['a@b@example.com', false],
  ['@example.com', false],
  ['asha@example.', false],
])('"%s" is an address: %s', (text, isValid) => expect(isValidEmail(text)).toBe(isValid))

test('an account is found however it is typed, by the second procedure when the first fails', async () => {
  const { email } = await signUpOwner()
  expect(await checkUserExists(` ${email.toUpperCase()} `)).toEqual({ exists: true })
  answerInstead({ [SIMPLE]: aRefusal('gone', 404) })
  expect(await checkUserExists(email)).toEqual({ exists: true })
  expect(await checkUserExists(`not-${email}`)).toEqual({ exists: false })
})

test('when neither procedure tells, no mail probes: the service decides at the sign-up', async () => {
  const { email } = await signUpOwner()
  jest.spyOn(console, 'warn').mockImplementation()
  answerInstead({ [SIMPLE]: aRefusal('gone', 404), [FULL]: aRefusal('gone', 404) })
  expect(await checkUserExists(email)).toEqual({ exists: false, error: 'Unable to verify email address.' })
  expect(await registerAccount(email, 'another horse')).toBe('exists')
  expect(await listMails(email)).toHaveLength(1)
  expect(await registerAccount(`${randomUUID()}@example.com`, 'correct horse')).toBe('needs-code')
})

test('an address with an account is taken whatever the service says, unless it only asks to wait', async () => {
  const { email } = await signUpOwner()
  answerInstead({ 'POST /auth/v1/signup': aRefusal('Signup is disabled') })
  expect(await registerAccount(email, 'another horse')).toBe('exists')
  answerInstead({ 'POST /auth/v1/signup': aRefusal('email rate limit exceeded', 429) })
  await expect(registerAccount(email, 'another horse')).rejects.toThrow('rate limit')
})
