import { getRandomValues, randomUUID as deviceUUID } from 'expo-crypto'

/** A new UUID v4. */
export const randomUUID = (): string => deviceUUID()

/**
 * Cryptographically secure bytes. expo-crypto's own `getRandomBytes` falls back to `Math.random` in
 * development builds, so it is not used here.
 */
export const randomBytes = (count: number): Uint8Array => getRandomValues(new Uint8Array(count))
