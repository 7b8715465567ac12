import { fetchWhole } from '@/services/platform/device/http'

// Over a dead network link a request would never end by itself.
const GIVE_UP_MS = 30_000

export interface GatewayAnswer {
  ok: boolean
  status: number
  text: string
}

/**
 * Whether the gateway may have made the payment although it answers with an error: it or a proxy has failed, it ran out
 * of time, or it is still at work on the same request.
 */
export const mayBeCarriedOut = (status: number): boolean => status >= 500 || status === 408 || status === 409

/** Returns answers of any status. Throws when the gateway is out of reach or does not answer in time. */
export async function fetchFromGateway(
  url: string,
  request: RequestInit,
  gatewayName = 'The payment gateway',
): Promise<GatewayAnswer> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), GIVE_UP_MS)
  try {
    const response = await fetchWhole(url, { ...request, signal: abort.signal })
    return { ok: response.ok, status: response.status, text: await response.text() }
  } catch (error) {
    throw new Error(
      abort.signal.aborted
        ? `${gatewayName} did not answer in time.`
        : `${gatewayName} cannot be reached. Check your network and try again.`,
      { cause: error },
    )
  } finally {
    clearTimeout(timer)
  }
}

export const postToGateway = (url: string, body: object, headers: Record<string, string> = {}) =>
  fetchFromGateway(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
  })
