import { pushInOrder, serializeSyncError } from './push-pending'

test.each([
  { why: 'nothing known', error: undefined, text: 'Unknown sync error' },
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

const refused = { code: 'P0001', message: 'refused' }
const unanswered = { code: '', message: 'TypeError: fetch failed' }

test.each([
  {
    why: 'a refused row holds up none',
    answers: [refused, null, refused, refused, refused, null],
    tried: 6,
    pushed: 2,
  },
  {
    why: 'a lost call alone does not either',
    answers: [unanswered, unanswered, null, unanswered],
    tried: 4,
    pushed: 1,
  },
  {
    why: 'a backend out of reach ends the run',
    answers: [null, ...Array(9).fill(unanswered)],
    tried: 4,
    pushed: 1,
  },
])('$why', async ({ answers, tried, pushed }) => {
  const failed: unknown[] = []
  const push = jest.fn(async (answer: unknown) => {
    if (answer) throw answer
  })
  const noteFailure = async (_row: unknown, error: unknown) => void failed.push(error)
  expect(await pushInOrder(answers, push, noteFailure)).toBe(pushed)
  expect(push).toHaveBeenCalledTimes(tried)
  expect(failed).toEqual(answers.slice(0, tried).filter(Boolean))
})
