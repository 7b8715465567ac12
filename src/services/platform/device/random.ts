import { getRandomValues, randomUUID as deviceUUID } from 'expo-crypto'

/** A new UUID v4. */
export const randomUUID = (): string => deviceUUID()

/** Secure random bytes. In development builds `getRandomBytes` of expo-crypto may use `Math.random`. */
export const randomBytes = (count: number): Uint8Array => getRandomValues(new Uint8Array(count))
