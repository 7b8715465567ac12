import { createHmac, timingSafeEqual } from 'node:crypto'

/** This server only answers on this machine, so the key guards nothing. */
const SECRET = 'local-development-secret-of-at-least-32-characters'

export type Role = 'anon' | 'authenticated' | 'service_role'

/** What a request's token says about its sender. Row rules read `sub` through `auth.uid()`. */
export interface Claims {
  role: Role
  sub?: string
  email?: string
  session_id?: string
  exp?: number
  [claim: string]: unknown
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
const signatureOf = (content: string) => createHmac('sha256', SECRET).update(content).digest()

export function signToken(claims: Claims): string {
  const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
  return `${content}.${signatureOf(content).toString('base64url')}`
}

/** The claims of a token. Null when this server did not sign it or it has expired. */
export function readToken(token: string, now = Date.now()): Claims | null {
  const [header, payload, signature] = token.split('.')
  if (!header || !payload || !signature) return null
  const actual = Buffer.from(signature, 'base64url')
  const expected = signatureOf(`${header}.${payload}`)
  if (actual.length !== expected.length || !timingSafeEqual(actual, expected)) return null
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString()) as Claims
  return claims.exp !== undefined && claims.exp * 1000 <= now ? null : claims
}

const issued = { iss: 'local-backend', iat: 1700000000, exp: 4102444800 }
export const anonKey = signToken({ ...issued, role: 'anon' })
export const serviceRoleKey = signToken({ ...issued, role: 'service_role' })
