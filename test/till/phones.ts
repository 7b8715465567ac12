import { type RecordedRequest, type StandInAnswer, startStandIn } from '../http-stand-in'
import { aResult } from '../kenyan-gateway'

/** What a customer was asked to pay, and what has become of it. */
export interface Asked {
  key: string
  phone: string
  amount: number
  status: 'pending' | 'completed' | 'failed'
}

const faults = ['lost', 'unanswered', 'busy', 'failed', 'still at it', 'not found'] as const
type Fault = (typeof faults)[number]

/** Both gateways, with the phones behind them. Each key asks the phone once. */
export async function startPhones() {
  const asked: Asked[] = []
  let prepared: (Fault | null)[] = []

  function ask(key: string, phone: string, amount: number): Asked {
    const earlier = asked.find((one) => one.key === key)
    if (earlier) return earlier
    const fresh: Asked = { key, phone, amount, status: 'pending' }
    asked.push(fresh)
    return fresh
  }

  function answer({ method, path, headers, json }: RecordedRequest): StandInAnswer {
    const key = path.split('/').at(-1)!
    if (path.startsWith('/kenya')) {
      if (method === 'POST') {
        const { ReferenceNumber, AccountNumber, Amount } = json as Record<string, string>
        ask(ReferenceNumber!, AccountNumber!, Number(Amount))
        return { body: { transactionId: `TX-${ReferenceNumber}` } }
      }
      const request = asked.find((one) => one.key === key)
      if (!request) return { status: 404, body: 'Not found' }
      return {
        body: request.status === 'pending' ? {} : aResult(key, request.status === 'completed' ? '0' : '1032'),
      }
    }
    const { phone_number, details } = (json ?? {}) as { phone_number: string; details: { amount: number } }
    const { key: reference, status: ended } =
      method === 'POST'
        ? ask(`SN-${String(headers['idempotency-key'])}`, phone_number, details.amount)
        : asked.find((one) => one.key === key)!
    const status = ended === 'pending' && method === 'GET' ? 'processing' : ended
    return { body: { data: { reference, status } } }
  }

  const { url, close } = await startStandIn((request) => {
    const fault = prepared.shift()
    if (fault === 'busy') return { status: 503 }
    if (fault === 'lost') return 'drop'
    const answered = answer(request)
    // By now the phone is asked.
    if (fault === 'unanswered') return 'drop'
    if (fault === 'failed') return { status: 520 }
    if (fault === 'still at it') return { status: 409 }
    return fault === 'not found' && request.method === 'GET' ? { status: 404 } : answered
  })
  const config = { api_key: 'sk-1', base_url: url, webhook_url: 'https://example.com/snippe' }
  return {
    asked,
    close,
    kenyanGatewayUrl: `${url}/kenya`,
    snippeSettings: { country_code: 'TZ', provider: 'snippe', context: 'checkout', config },
    /** What becomes of the next requests: each fault comes once, if at all. */
    prepareFaults: (isMeant: () => boolean) =>
      void (prepared = [null, ...faults].map((fault) => (isMeant() ? fault : null))),
  }
}
