/** Screen parameters are text. Other values become text here, or are left out when they cannot. */
export function sanitizeRouterParams(params: unknown): Record<string, string> {
  if (typeof params !== 'object' || params === null || Array.isArray(params)) {
    console.warn('[sanitizeRouterParams] Received invalid params:', params)
    return {}
  }
  try {
    const texts: Record<string, string> = {}
    for (const [name, value] of Object.entries(params)) {
      const text = toText(name, value)
      if (text !== undefined) texts[name] = text
    }
    return texts
  } catch (error) {
    console.error('[sanitizeRouterParams] Error sanitizing params:', error)
    return {}
  }
}

function toText(name: string, value: unknown): string | undefined {
  if (value === null || value === undefined) return undefined
  switch (typeof value) {
    case 'string':
      return value
    case 'number':
    case 'boolean':
      return String(value)
    case 'object':
      try {
        return JSON.stringify(value)
      } catch {
        console.warn(`[sanitizeRouterParams] Failed to stringify param "${name}", skipping`)
        return undefined
      }
    default:
      console.warn(`[sanitizeRouterParams] Unknown type for param "${name}": ${typeof value}, skipping`)
      return undefined
  }
}

function parseJson(text: string, otherwise: unknown): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return otherwise
  }
}

/** The value of a received text, or the text itself when it is not JSON. */
export function safeParseRouterParam(value: unknown, fallback?: unknown): unknown {
  if (value === null || value === undefined) return fallback
  return typeof value === 'string' ? parseJson(value, value) : value
}

export function safeParseRouterArray(value: unknown, fallback: unknown[] = []): unknown[] {
  const parsed = typeof value === 'string' ? parseJson(value, fallback) : value
  return Array.isArray(parsed) ? parsed : fallback
}
