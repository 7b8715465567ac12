import { ctr } from '@noble/ciphers/aes.js'
import { hmac } from '@noble/hashes/hmac.js'
import { sha256, sha512 } from '@noble/hashes/sha2.js'
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'

export { bytesToHex, hexToBytes }

const firstCounter = () => {
  const block = new Uint8Array(16)
  block[15] = 1
  return block
}

/** AES-256 in counter mode, for both ways. The counter always starts at 1, so every text needs a new key. */
export function aesCtr(key: Uint8Array, data: Uint8Array): Uint8Array {
  if (key.length !== 32) throw new Error(`An AES-256 key has 32 bytes, not ${key.length}`)
  return ctr(key, firstCounter()).encrypt(data)
}

export const sha512Hex = (text: string): string => bytesToHex(sha512(utf8ToBytes(text)))
export const hmacSha256Hex = (key: Uint8Array, text: string): string =>
  bytesToHex(hmac(sha256, key, utf8ToBytes(text)))
