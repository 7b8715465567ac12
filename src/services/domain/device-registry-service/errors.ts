import { codeOf } from '@/utils/errors'

const TELLING_KEYS = [
  'message',
  'details',
  'hint',
  'code',
  'status',
  'statusText',
  'error',
  'error_description',
  'description',
  'name',
]

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

const joinTexts = (parts: unknown[], separator = ' | ') =>
  parts.filter((part) => typeof part === 'string' && part).join(separator)

function readOr<Value>(fallback: Value, read: () => Value): Value {
  try {
    return read()
  } catch {
    return fallback
  }
}

/** What an object says of itself, in the properties that JSON would miss too. */
export function formatNonEnumerableObject(value: unknown): string {
  if (!isObject(value)) return ''
  const keys = Object.getOwnPropertyNames(value)
  if (keys.length === 0) return ''
  const copy = Object.fromEntries(keys.map((key) => [key, readOr<unknown>('[unreadable]', () => value[key])]))
  const parts = TELLING_KEYS.map((key) =>
    ['number', 'boolean'].includes(typeof copy[key]) ? `${key}=${copy[key]}` : copy[key],
  )
  return joinTexts(parts) || readOr('', () => JSON.stringify(copy))
}

/** One line for the log, with all that a backend error tells beside its message. */
export function formatError(error: unknown): string {
  if (error instanceof Error) {
    const cause = formatNonEnumerableObject(error.cause)
    return joinTexts([error.name, error.message], ': ') + (cause && ` | cause=${cause}`)
  }
  if (!isObject(error)) return String(error)
  const code = codeOf(error)
  const texts = [
    joinTexts([error.message, error.details, error.hint, code && `code=${code}`]),
    formatNonEnumerableObject(error),
    readOr('', () => JSON.stringify(error)),
    readOr('', () => String(error)),
  ]
  return texts.find((text) => text && text !== '{}' && text !== '[object Object]') ?? 'Unknown object error'
}

const mentions = (text: string, ...phrases: string[]) =>
  phrases.every((phrase) => text.toLowerCase().includes(phrase))

export const isMissingPosDevicesTable = (error: unknown): boolean =>
  codeOf(error) === '42P01' ||
  codeOf(error) === 'PGRST205' ||
  mentions(formatError(error), 'pos_devices', 'does not exist')

export const isRowLevelSecurityError = (error: unknown, formatted = formatError(error)): boolean =>
  codeOf(error) === '42501' ||
  /row[ -]level security/i.test(formatted) ||
  mentions(formatted, 'row', 'security policy')
