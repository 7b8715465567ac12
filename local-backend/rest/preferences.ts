import { RestError } from './errors'

/** What the headers of a request ask for. */
export interface Preferences {
  /** One row as an object. Any other number of rows is an error. */
  isSingle: boolean
  returnsRows: boolean
  returnsNothing: boolean
  countsAll: boolean
  onDuplicate: 'merge' | 'ignore' | null
  /** Columns that are missing in a new row get their defaults instead of null. */
  fillsDefaults: boolean
}

const JSON_TYPES = ['*/*', 'application/*', 'application/json', 'application/vnd.pgrst.array+json']
const SINGLE = 'application/vnd.pgrst.object+json'

export function readPreferences(headers: Headers): Preferences {
  const accepted = (headers.get('accept') || '*/*')
    .split(',')
    .map((type) => type.replace(/;\s*q=.*/, '').trim())
  const isSingle = accepted.includes(SINGLE)
  if (!isSingle && !accepted.some((type) => JSON_TYPES.includes(type))) {
    const message = `None of these media types are available: ${accepted.join(', ')}`
    throw new RestError(406, 'PGRST107', message)
  }
  const schema = headers.get('accept-profile') ?? headers.get('content-profile') ?? 'public'
  if (schema !== 'public') {
    const hint = 'Only the following schemas are exposed: public'
    throw new RestError(406, 'PGRST106', `Invalid schema: ${schema}`, null, hint)
  }
  const prefer = new Set((headers.get('prefer') ?? '').split(',').map((preference) => preference.trim()))
  return {
    isSingle,
    returnsRows: prefer.has('return=representation'),
    returnsNothing: prefer.has('return=minimal'),
    // The hosted interface can estimate. Here an exact count is fast enough.
    countsAll: ['exact', 'planned', 'estimated'].some((kind) => prefer.has(`count=${kind}`)),
    onDuplicate: prefer.has('resolution=merge-duplicates')
      ? 'merge'
      : prefer.has('resolution=ignore-duplicates')
        ? 'ignore'
        : null,
    fillsDefaults: prefer.has('missing=default'),
  }
}

/** `Range: 10-19` asks for the same rows as `offset=10&limit=10`. */
export function rangeParameters(headers: Headers): [string, string][] {
  const range = /^(?:items=)?(\d+)-(\d*)$/.exec(headers.get('range') ?? '')
  if (!range) return []
  const [, first = '', last] = range
  return [['offset', first], ...(last ? [['limit', `${+last - +first + 1}`] as [string, string]] : [])]
}
