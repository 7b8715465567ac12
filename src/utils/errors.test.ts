import { codeOf, messageOf } from './errors'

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
