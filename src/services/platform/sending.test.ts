import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { supabase } from '@/services/platform/supabase'

import { isRefusal, NotYet, sendInOrder, serializeSyncError } from './sending'

test.each([
  { why: 'no error', error: undefined, text: 'Unknown sync error' },
  { why: 'a text stays whole', error: 'x'.repeat(2000), text: 'x'.repeat(2000) },
  {
    why: 'a refusal with its code',
    error: { code: '23505', message: 'not unique' },
    text: '[23505] not unique',
  },
  { why: 'details in place of a message', error: { details: 'no message' }, text: 'no message' },
  { why: 'anything else as JSON', error: { hint: 'only this' }, text: '{"hint":"only this"}' },
  { why: 'a long message is cut', error: new Error('y'.repeat(2000)), text: 'y'.repeat(1000) },
])('the text of a sync error: $why', ({ error, text }) => expect(serializeSyncError(error)).toBe(text))

test.each([
  { why: 'a rule of the backend', error: { code: 'P0001', message: 'refused' }, isFinal: true },
  { why: 'a row that is still in use', error: { code: '23503', message: 'in use' }, isFinal: true },
  { why: 'data that cannot be sent at all', error: new SyntaxError('no JSON'), isFinal: true },
  { why: 'no answer', error: { code: '', message: 'TypeError: fetch failed' }, isFinal: false },
  { why: 'a line that is cut', error: new TypeError('Network request failed'), isFinal: false },
  { why: 'a request ended at its time limit', error: new DOMException('', 'AbortError'), isFinal: false },
  { why: 'a gateway without its backend', error: { message: 'Bad gateway' }, isFinal: false },
  { why: 'a database that restarts', error: { code: '57P01', message: 'shutting down' }, isFinal: false },
  { why: 'an older backend', error: { code: 'PGRST202', message: 'no such function' }, isFinal: false },
  { why: 'an outdated session', error: { code: 'PGRST303', message: 'JWT expired' }, isFinal: false },
  { why: 'something else must go first', error: new NotYet('waits'), isFinal: false },
])('a refusal is final, trouble passes: $why', ({ error, isFinal }) => expect(isRefusal(error)).toBe(isFinal))

const refused = { code: 'P0001', message: 'refused' }
const unanswered = { code: '', message: 'TypeError: fetch failed' }

test.each([
  {
    why: 'a refused row holds up none',
    answers: [refused, null, refused, refused, refused, null],
    tried: 6,
    sent: 2,
  },
  {
    why: 'a lost call alone does not either',
    answers: [unanswered, unanswered, null, unanswered],
    tried: 4,
    sent: 1,
  },
  {
    why: 'a backend out of reach ends the run',
    answers: [null, ...Array(9).fill(unanswered)],
    tried: 4,
    sent: 1,
  },
])('$why', async ({ answers, tried, sent }) => {
  const failed: unknown[] = []
  const send = jest.fn(async (answer: unknown) => {
    if (answer) throw answer
  })
  const noteFailure = async (_row: unknown, error: unknown) => void failed.push(error)
  expect(await sendInOrder(answers, send, noteFailure)).toBe(sent)
  expect(send).toHaveBeenCalledTimes(tried)
  expect(failed).toEqual(answers.slice(0, tried).filter(Boolean))
})

test('a sign-out ends the run: the rest would go to whoever signs in next', async () => {
  await supabase.auth.signInWithPassword(await signUpOwner())
  const send = jest.fn(async () => void (await supabase.auth.signOut({ scope: 'local' })))
  expect(await sendInOrder(['first', 'second'], send, jest.fn())).toBe(1)
  expect(send).toHaveBeenCalledTimes(1)
})
