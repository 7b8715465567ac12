import { fetchWhole } from '@/services/platform/device/http'

// A request over a dead link would never end by itself, and the cashier would wait for a customer who cannot pay.
const GIVE_UP_MS = 30_000

export interface GatewayAnswer {
  ok: boolean
  status: number
  text: string
}

/**
 * After a failure of its own, or of a proxy before it, a gateway may have done what it was asked all the same. So may one
 * that had no time, or is still at the same request.
 */
export const mayBeCarriedOut = (status: number): boolean => status >= 500 || status === 408 || status === 409

/** Whatever a gateway answers. Throws when it does not, in time. */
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
