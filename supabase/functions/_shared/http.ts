/** A refusal. The caller gets its text. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

// The register also runs in a browser, from another host than the functions.
const CORS = { 'access-control-allow-origin': '*', 'access-control-allow-methods': 'POST, OPTIONS' }

const answer = (body: object, status: number) => Response.json(body, { status, headers: CORS })

/** Answers POST requests with what `work` returns, or with {error} when it throws. */
export function answering(work: (request: Request) => Promise<object>) {
  return async (request: Request): Promise<Response> => {
    if (request.method === 'OPTIONS') {
      const asked = request.headers.get('access-control-request-headers') ?? '*'
      return new Response(null, { status: 204, headers: { ...CORS, 'access-control-allow-headers': asked } })
    }
    if (request.method !== 'POST') return answer({ error: 'Send a POST request' }, 405)
    try {
      return answer(await work(request), 200)
    } catch (error) {
      if (error instanceof Refusal) return answer({ error: error.message }, error.status)
      console.error(`${new URL(request.url).pathname} failed:`, error)
      return answer({ error: 'Something went wrong. Please try again.' }, 500)
    }
  }
}

export async function readBody(request: Request): Promise<Record<string, unknown>> {
  try {
    return Object(await request.json()) as Record<string, unknown>
  } catch {
    throw new Refusal(400, 'The request is not JSON')
  }
}

/** Counts the bytes as they arrive, since a sender may announce a wrong length or none. */
export async function readText(request: Request, mostBytes: number): Promise<string> {
  const reader = request.body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  let bytes = 0
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    bytes += part.value.length
    if (bytes > mostBytes) throw new Refusal(413, 'The request is too large')
    text += decoder.decode(part.value, { stream: true })
  }
  return text + decoder.decode()
}
