import { fetchWhole } from '@/services/platform/device/http'
import { withTimeLimit } from '@/utils/time'

interface OutsideRequest extends RequestInit {
  /** As in the settings. */
  host: string
  path: string
  patienceMs: number
}

async function read(url: string, request: RequestInit): Promise<unknown> {
  const response = await fetchWhole(url, request)
  if (!response.ok) throw new Error(`The service answered with status ${response.status}.`)
  return response.json().catch((cause: unknown) => {
    throw new Error("The service's answer could not be read.", { cause })
  })
}

/** What an outside service answers. Throws for an error status, for what is no JSON, and for silence. */
export const fetchOutsideJson = ({ host, path, patienceMs, ...request }: OutsideRequest): Promise<unknown> =>
  withTimeLimit(read(host.replace(/\/+$/, '') + path, request), patienceMs, () => {
    throw new Error('The service did not answer in time.')
  })
