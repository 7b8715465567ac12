import { asyncStore } from './device/async-store'
import { aesCtr, bytesToHex, hexToBytes } from './device/cipher'
import { randomBytes } from './device/random'
import { secureStore } from './device/secure-store'
import { createTaskQueue } from './device/task-queue'

const logAndThrow = (text: string) => (error: unknown) => {
  console.error(text, error)
  throw error
}

/**
 * Encrypts a text with a new key, which the secure store keeps under `name`. Returns the ciphertext in hexadecimal.
 */
export async function encryptText(name: string, text: string): Promise<string> {
  const key = randomBytes(32)
  const ciphertext = bytesToHex(aesCtr(key, new TextEncoder().encode(text)))
  await secureStore.setItem(name, bytesToHex(key))
  return ciphertext
}

/** The client reads its session before every request, and each decryption would hold up a slow phone. */
let latest = { key: '', ciphertext: '', text: '' }

/** The text behind a ciphertext of `encryptText`, or null when its key is gone. */
export async function decryptText(name: string, ciphertext: string): Promise<string | null> {
  const key = await secureStore.getItem(name)
  if (!key) return null
  if (key !== latest.key || ciphertext !== latest.ciphertext) {
    const bytes = aesCtr(hexToBytes(key), hexToBytes(ciphertext))
    latest = { key, ciphertext, text: new TextDecoder('utf-8', { fatal: true }).decode(bytes) }
  }
  return latest.text
}

// The client reads its session also while it writes a new one. Between the two halves of a write, the new key would
// stand beside the old ciphertext, and the user would be signed out.
const inTurn = createTaskQueue()

/** The secure store takes only small values. So it has the key, and the ordinary store has the encrypted text. */
export const LargeSecureStore = {
  getItem: (name: string): Promise<string | null> =>
    inTurn(async () => {
      try {
        const ciphertext = await asyncStore.getItem(name)
        if (ciphertext === null) return null
        return await decryptText(name, ciphertext).catch(logAndThrow('Error decrypting data:'))
      } catch (error) {
        console.error('Error in getItem:', error)
        return null
      }
    }),

  setItem: (name: string, text: string): Promise<void> =>
    inTurn(async () => {
      const keyBefore = await secureStore.getItem(name)
      const ciphertext = await encryptText(name, text).catch(logAndThrow('Error encrypting data:'))
      try {
        await asyncStore.setItem(name, ciphertext)
      } catch (error) {
        // On a full disk the earlier session is still stored. Without its key the user would be signed out.
        if (keyBefore) await secureStore.setItem(name, keyBefore)
        logAndThrow('Error setting item:')(error)
      }
    }),

  removeItem: (name: string): Promise<void> =>
    inTurn(async () => {
      try {
        await asyncStore.removeItem(name)
        await secureStore.removeItem(name)
      } catch (error) {
        console.error('Error removing item:', error)
      }
    }),
}
