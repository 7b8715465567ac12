import { bytesToHex, hexToBytes, hmacSha256Hex } from './device/cipher'
import { randomBytes } from './device/random'
import { secureStore } from './device/secure-store'

const KEY_NAME = 'pin-hash-key'

let key: Promise<Uint8Array> | null = null

async function loadKey(): Promise<Uint8Array> {
  const stored = await secureStore.getItem(KEY_NAME)
  // A damaged one would fail every PIN from now on; with a new one, the next sync brings the hashes anew.
  if (stored && /^[0-9a-f]{64}$/.test(stored)) return hexToBytes(stored)
  const created = randomBytes(32)
  await secureStore.setItem(KEY_NAME, bytesToHex(created))
  return created
}

/**
 * What the device keeps of a PIN: equal PINs compare equal, and without the device's key nobody can try all
 * 10,000 of them.
 */
export async function hashPin(pin: string): Promise<string> {
  key ??= loadKey().catch((error) => {
    key = null
    throw error
  })
  return hmacSha256Hex(await key, pin)
}
