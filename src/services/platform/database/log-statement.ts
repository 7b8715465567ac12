const flags = globalThis as { __DEV__?: boolean; REGISTER_LOG_SQL?: boolean }

/**
 * Logs what the local database does, in development only, after setting `REGISTER_LOG_SQL` in the console. Thousands
 * of lines a minute would slow down a cheap tablet.
 */
export function logStatement(...parts: unknown[]) {
  if (flags.__DEV__ && flags.REGISTER_LOG_SQL) console.log(...parts)
}
