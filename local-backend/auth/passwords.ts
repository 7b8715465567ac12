/*
 * Hashes passwords with scrypt under a random salt, checks a password against the stored text and
 * refuses short ones.
 */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

import { AuthError } from './errors'

const SHORTEST = 6
const derive = promisify<string, Buffer, number, Buffer>(scrypt)

/** "scrypt:<salt hex>:<hash hex>". scrypt gets the salt as bytes, not as the hex text. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `scrypt:${salt.toString('hex')}:${(await derive(password, salt, 32)).toString('hex')}`
}

export async function isPasswordOf(stored: string | null, password: string): Promise<boolean> {
  // An account without a password has null here, which leaves salt and hash undefined, so no
  // password matches it.
  const [, salt, hash] = stored?.split(':') ?? []
  if (!salt || !hash) return false
  const expected = Buffer.from(hash, 'hex')
  const actual = await derive(password, Buffer.from(salt, 'hex'), 32)
  // timingSafeEqual throws when the lengths differ, so the lengths are compared first.
  return expected.length === actual.length && timingSafeEqual(expected, actual)
}

export function checkPasswordStrength(password: string) {
  if (password.length >= SHORTEST) return
  throw new AuthError(422, 'weak_password', `Password should be at least ${SHORTEST} characters.`, {
    weak_password: { reasons: ['length'] },
  })
}
