import { type RecordedRequest, type StandInAnswer, startStandIn } from './http-stand-in'

const CORS = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*, authorization' }

/**
 * Snippe on this machine, for a browser too. It asks the phone once for each key, and the payment is pending until
 * `end`.
 */
export async function startSnippe() {
  const prefix = `SN${Math.random().toString(36).slice(2, 8)}`
  const asked: { key: unknown; reference: string; status: string; body: unknown }[] = []

  function answer({ method, path, headers, json: body }: RecordedRequest): StandInAnswer {
    if (method === 'OPTIONS') return { headers: CORS }
    const key = headers['idempotency-key']
    if (method === 'POST' && !asked.some((request) => request.key === key))
      asked.push({ key, body, reference: `${prefix}-${asked.length + 1}`, status: 'pending' })
    const request = asked.find((one) => one.key === key || path.endsWith(`/${one.reference}`))!
    return { headers: CORS, body: { data: { reference: request.reference, status: request.status } } }
  }

  const standIn = await startStandIn(answer)
  const config = { api_key: 'sk-1', base_url: standIn.url, webhook_url: 'https://example.com/snippe' }
  return {
    ...standIn,
    answer,
    /** Those that reached a phone. */
    asked,
    /** The shop's row of `payment_provider_settings`. */
    settings: { country_code: 'TZ', provider: 'snippe', context: 'checkout', config },
    /** What the customer, or the network, does with the latest request. */
    end: (status: string) => void (asked.at(-1)!.status = status),
  }
}

export type Snippe = Awaited<ReturnType<typeof startSnippe>>
