import { z } from 'zod'

import { settings } from '@/constants/settings'
import { fetchOutsideJson } from '@/services/domain/shared/outside-json'

const PROMPT =
  'Generate a short professional product description (1-2 sentences) for the following product keywords: '

const startingWith = <First extends z.ZodType>(first: First) => z.tuple([first], z.unknown())

const withText = z.object({
  candidates: startingWith(
    z.object({ content: z.object({ parts: startingWith(z.object({ text: z.string().regex(/\S/) })) }) }),
  ),
})

/** One or two sentences about a product. Throws what the user is to read. */
export async function generateDescription(keywords: string): Promise<string> {
  const { geminiApiUrl, geminiApiKey } = settings
  if (!geminiApiUrl || !geminiApiKey) throw new Error('The service is not set up on this register.')

  const answer = await fetchOutsideJson({
    host: geminiApiUrl,
    path: '/v1beta/models/gemini-1.5-flash:generateContent',
    patienceMs: 30_000,
    method: 'POST',
    // In the address, the key would end up in logs along the way.
    headers: { 'Content-Type': 'application/json', 'x-goog-api-key': geminiApiKey },
    body: JSON.stringify({
      contents: [{ parts: [{ text: PROMPT + keywords }] }],
      generationConfig: { temperature: 0.7, maxOutputTokens: 100 },
    }),
  })
  const { data } = withText.safeParse(answer)
  if (!data) throw new Error('The service answered without a text.', { cause: answer })
  return data.candidates[0].content.parts[0].text
}
