import { screen } from '@testing-library/react-native'

import { type StandIn, type StandInAnswer, startStandIn } from '@test/http-stand-in'
import { fill, press, renderScreen } from '@test/render-screen'
import { settings } from '@/constants/settings'

import { GeminiDescriptionModal } from './GeminiDescriptionModal'

/**
 * The shape in which the service wraps a text; `Fine tea.` is the part that must come out.
 */
const written = { body: { candidates: [{ content: { parts: [{ text: 'Fine tea.' }] } }] } }
const owner = { onClose: jest.fn(), onDescriptionGenerated: jest.fn() }
const modal = (visible = true) => <GeminiDescriptionModal {...owner} visible={visible} productName=" tea " />

let service: StandIn
beforeEach(async () => {
  // The modal logs its failures, and some tests here cause them on purpose.
  jest.spyOn(console, 'error').mockImplementation()
  service = await startStandIn(() => written)
  Object.assign(settings, { geminiApiUrl: service.url, geminiApiKey: 'secret' })
})
afterEach(() => service.close())

test('the text that arrives while it is hidden can be inserted; the key travels in a header', async () => {
  const { rerender } = await renderScreen(modal())
  await press('Generate')
  // Hidden and shown again without waiting for the answer, so the request has to outlive the
  // hiding.
  rerender(modal(false))
  rerender(modal())
  await press('Insert')
  expect(owner.onDescriptionGenerated.mock.calls).toEqual([['Fine tea.']])
  expect(owner.onClose).toHaveBeenCalled()
  // A single entry also proves that showing the modal again sent nothing more. Of the two spaces
  // before `tea` one belongs to `" tea "`, as does the one after it: the keywords are sent
  // untrimmed.
  expect(service.requests).toMatchObject([
    {
      path: '/v1beta/models/gemini-1.5-flash:generateContent',
      headers: { 'x-goog-api-key': 'secret' },
      json: { contents: [{ parts: [{ text: expect.stringMatching(/keywords: {2}tea $/) }] }] },
    },
  ])
})

test.each<{ answer: StandInAnswer; reason: string }>([
  { answer: { ...written, status: 403 }, reason: 'The service answered with status 403.' },
  { answer: { body: '<html>' }, reason: "The service's answer could not be read." },
  { answer: { body: { candidates: [] } }, reason: 'The service answered without a text.' },
  { answer: 'drop', reason: 'No connection. Check your network and try again.' },
])('a failure is told, and leaves nothing to insert: $reason', async ({ answer, reason }) => {
  service.answerWith(() => answer)
  await renderScreen(modal())
  await press('Generate')
  await screen.findByText(`Could not generate a description. ${reason}`)
  expect(screen.queryAllByText('Insert').length).toBe(0)

  // The retry must replace the failure with the text.
  service.answerWith(() => written)
  await press('Try again')
  await screen.findByText('Fine tea.')
})

test('nothing is sent without keywords, nor without a key', async () => {
  await renderScreen(modal())
  await fill('Keywords', '  ')
  await press('Generate')
  await screen.findByText('Add some keywords first.')
  // Keywords are filled in next, so only the missing key can stop the request.
  settings.geminiApiKey = ''
  await fill('Keywords', 'tea')
  await press('Generate')
  await screen.findByText(/not set up on this register/)
  expect(service.requests).toEqual([])
})
