import { bytesToHex, hexToBytes, hmacSha256Hex } from './device/cipher'
import { randomBytes } from './device/random'
import { secureStore } from './device/secure-store'

const KEY_NAME = 'pin-hash-key'

let key: Promise<Uint8Array> | null = null

async function loadKey(): Promise<Uint8Array> {
  const stored = await secureStore.getItem(KEY_NAME)
  // With a damaged key every PIN would fail. With a new one, the next sync brings new hashes.
  if (stored && /^[0-9a-f]{64}$/.test(stored)) return hexToBytes(stored)
  const created = randomBytes(32)
  await secureStore.setItem(KEY_NAME, bytesToHex(created))
  return created
}

/**
 * The form in which the device stores a PIN. Equal PINs give equal hashes, and without the device's key nobody can
 * find a PIN by trying all 10,000.
 */
export async function hashPin(pin: string): Promise<string> {
  key ??= loadKey().catch((error) => {
    key = null
    throw error
  })
  return hmacSha256Hex(await key, pin)
}
