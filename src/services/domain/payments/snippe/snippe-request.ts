import { parseJsonRecord } from '@/utils/json'
import { pause } from '@/utils/time'

import { fetchFromGateway, mayBeCarriedOut } from '../gateway-fetch'

type Json = Record<string, unknown>

export const MAX_IDEMPOTENCY_KEY = 30

/** The gateway was too busy to look at the request. */
const BUSY = [429, 503]
/** Also when the gateway fails, or is still at the same request. */
const RETRYABLE = [...BUSY, 500, 409]
const RETRIES = 2
const FIRST_RETRY_MS = 400

const isRecord = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The `data` of an answer; empty when there is none. */
export const dataOf = (answer: Json | null): Json => (isRecord(answer?.data) ? answer.data : {})

const textOr = (value: unknown, otherwise: string): string =>
  typeof value === 'string' && value !== '' ? value : otherwise

/** What the cashier reads when the gateway refuses. */
export function parseSnippeError(answer: Json | null, httpStatus: number): string {
  const code = typeof answer?.code === 'number' ? answer.code : httpStatus
  const errorCode = typeof answer?.error_code === 'string' ? answer.error_code : 'unknown_error'
  const message = textOr(answer?.message, textOr(dataOf(answer).message, 'Snippe request failed'))
  return errorCode === 'PAY_001'
    ? `Snippe error PAY_001: ${message}. Check that Idempotency-Key is <= ${MAX_IDEMPOTENCY_KEY} chars or retry for transient processor issues.`
    : `Snippe error (${code}/${errorCode}): ${message}`
}

/** The gateway itself has said no. After any other failure it may have done what it was asked. */
export class SnippeRefusal extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }

  get isBusy(): boolean {
    return BUSY.includes(this.status)
  }
}

/** The gateway's answer, asked for again while it says that it is busy. Throws what the cashier is to read. */
export async function fetchSnippeJson(url: string, request: RequestInit, wait = pause): Promise<Json | null> {
  // An earlier try may have taken the money. From then on "busy" no longer means that nothing was paid.
  let mayBeDone = false
  for (let attempt = 0; ; attempt++) {
    const { ok, status, text } = await fetchFromGateway(url, request, 'Snippe')
    const answer = parseJsonRecord(text)
    if (ok) return answer
    const isBusy = BUSY.includes(status)
    mayBeDone ||= !isBusy && mayBeCarriedOut(status)
    if (attempt === RETRIES || !RETRYABLE.includes(status)) {
      const message = parseSnippeError(answer, status)
      const isUnclear = mayBeDone && (isBusy || mayBeCarriedOut(status))
      throw isUnclear ? new Error(message) : new SnippeRefusal(message, status)
    }
    await wait(FIRST_RETRY_MS * 2 ** attempt)
  }
}
