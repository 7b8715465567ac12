import { asyncStore } from './device/async-store'
import { aesCtr, bytesToHex, hexToBytes } from './device/cipher'
import { randomBytes } from './device/random'
import { secureStore } from './device/secure-store'
import { createTaskQueue } from './device/task-queue'

const report = (text: string) => (error: unknown) => {
  console.error(text, error)
  throw error
}

/**
 * Encrypts a text under a new key, which goes to the secure store under `name`. Gives the ciphertext as
 * hexadecimal digits.
 */
export async function encryptText(name: string, text: string): Promise<string> {
  const key = randomBytes(32)
  const ciphertext = bytesToHex(aesCtr(key, new TextEncoder().encode(text)))
  await secureStore.setItem(name, bytesToHex(key))
  return ciphertext
}

/** The text behind a ciphertext of `encryptText`, or null when its key is gone. */
export async function decryptText(name: string, ciphertext: string): Promise<string | null> {
  const key = await secureStore.getItem(name)
  if (!key) return null
  return new TextDecoder('utf-8', { fatal: true }).decode(aesCtr(hexToBytes(key), hexToBytes(ciphertext)))
}

// The client reads while it writes a refreshed session: between the two halves of a write it would find the new
// key beside the old ciphertext, and the user would count as signed out.
const inTurn = createTaskQueue()

/**
 * The secure store takes only small values, so a large one lies encrypted in the ordinary store and its key
 * in the secure one.
 */
export const LargeSecureStore = {
  getItem: (name: string): Promise<string | null> =>
    inTurn(async () => {
      try {
        const ciphertext = await asyncStore.getItem(name)
        if (ciphertext === null) return null
        return await decryptText(name, ciphertext).catch(report('Error decrypting data:'))
      } catch (error) {
        console.error('Error in getItem:', error)
        return null
      }
    }),

  setItem: (name: string, text: string): Promise<void> =>
    inTurn(async () => {
      const keyBefore = await secureStore.getItem(name)
      const ciphertext = await encryptText(name, text).catch(report('Error encrypting data:'))
      try {
        await asyncStore.setItem(name, ciphertext)
      } catch (error) {
        // On a full disk the session from before is still there, and must stay readable: else the register is signed out.
        if (keyBefore) await secureStore.setItem(name, keyBefore)
        report('Error setting item:')(error)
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
