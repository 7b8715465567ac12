import { codeOf, isNoAnswer, messageOf, reasonOf } from './errors'

test.each([
  { why: 'an error', thrown: new Error('Disk full'), text: 'Disk full', code: undefined },
  { why: "the backend's record", thrown: { message: 'Taken', code: '23505' }, text: 'Taken', code: '23505' },
  {
    why: 'an unanswered call keeps its empty code',
    thrown: { message: 'Lost', code: '' },
    text: 'Lost',
    code: '',
  },
  { why: 'a text', thrown: 'Refused', text: 'Refused', code: undefined },
  { why: 'an error without words', thrown: new Error(), text: 'Failed', code: undefined },
  { why: 'fields that are no text', thrown: { message: {}, code: 20 }, text: 'Failed', code: undefined },
  { why: 'null', thrown: null, text: 'Failed', code: undefined },
  { why: 'nothing', thrown: undefined, text: 'Failed', code: undefined },
])('$why', ({ thrown, text, code }) => {
  expect(messageOf(thrown, 'Failed')).toBe(text)
  expect(codeOf(thrown)).toBe(code)
})

test.each([
  { why: 'ended at its time limit on Android', thrown: new DOMException('Aborted', 'AbortError') },
  {
    why: 'ended in a browser',
    thrown: new DOMException('signal is aborted without reason', 'AbortError'),
  },
  { why: "the client's record of that", thrown: { message: 'AbortError: Aborted', code: '' } },
  { why: 'a line that is cut', thrown: new TypeError('Network request failed') },
  { why: 'a server function', thrown: new Error('Failed to send a request to the Edge Function') },
])('no answer: $why', ({ thrown }) => {
  expect(isNoAnswer(thrown)).toBe(true)
  expect(reasonOf(thrown)).toBe('No connection. Check your network and try again.')
})

test('a refusal keeps its words', () => {
  expect(isNoAnswer(new Error('Disk full'))).toBe(false)
  expect(reasonOf(new Error('Disk full'))).toBe('Disk full')
})
