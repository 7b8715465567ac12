import { type RecordedRequest, type StandInAnswer, startStandIn } from './http-stand-in'

const CORS = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*, authorization' }

/** Snippe on this machine, for a browser too. A push is pending until told otherwise; one key is one push. */
export async function startSnippe() {
  const prefix = `SN${Math.random().toString(36).slice(2, 8)}`
  const pushes: { key: unknown; reference: string; status: string; body: unknown }[] = []

  function answer({ method, path, headers, json: body }: RecordedRequest): StandInAnswer {
    if (method === 'OPTIONS') return { headers: CORS }
    const key = headers['idempotency-key']
    if (method === 'POST' && !pushes.some((push) => push.key === key))
      pushes.push({ key, body, reference: `${prefix}-${pushes.length + 1}`, status: 'pending' })
    const push = pushes.find((known) => known.key === key || path.endsWith(`/${known.reference}`))!
    return { headers: CORS, body: { data: { reference: push.reference, status: push.status } } }
  }

  const standIn = await startStandIn(answer)
  const config = { api_key: 'sk-1', base_url: standIn.url, webhook_url: 'https://example.com/snippe' }
  return {
    ...standIn,
    answer,
    /** Those that reached a phone. */
    pushes,
    /** The shop's row of `payment_provider_settings`. */
    settings: { country_code: 'TZ', provider: 'snippe', context: 'checkout', config },
    /** What the customer, or the network, does with the latest push. */
    end: (status: string) => void (pushes.at(-1)!.status = status),
  }
}

export type Snippe = Awaited<ReturnType<typeof startSnippe>>
