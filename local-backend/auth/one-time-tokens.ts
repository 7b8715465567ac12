import { createHash, randomInt } from 'node:crypto'

import type { Transaction } from '@electric-sql/pglite'

/** What a mailed code is for. Each account has at most one valid code of a kind. */
export type Purpose = 'confirmation' | 'recovery' | 'email_change'

/** The types that a client sends, and the codes that each accepts. One-time sign-ins use the "recovery" code. */
const PURPOSES: Record<string, Purpose[]> = {
  email: ['confirmation', 'recovery'],
  signup: ['confirmation'],
  invite: ['confirmation'],
  recovery: ['recovery'],
  magiclink: ['recovery'],
  email_change: ['email_change'],
}

/** Set when the app exchanges a code for its session, instead of taking the session from the link. */
export interface CodeChallenge {
  challenge: string
  method: string
}

export interface OneTimeToken {
  user_id: string
  purpose: Purpose
  code_challenge: string | null
  code_challenge_method: string | null
}

export const hashCode = (email: string, code: string) =>
  createHash('sha224')
    .update(email + code)
    .digest('hex')

/** Makes a new code. The one before it becomes invalid. */
export async function createCode(
  tx: Transaction,
  token: { userId: string; email: string; purpose: Purpose; challenge: CodeChallenge | null },
) {
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const hash = hashCode(token.email, code)
  await tx.query(
    `insert into auth.one_time_tokens (user_id, purpose, token_hash, code_challenge, code_challenge_method)
     values ($1, $2, $3, $4, $5)
     on conflict (user_id, purpose) do update set token_hash = excluded.token_hash,
       code_challenge = excluded.code_challenge, code_challenge_method = excluded.code_challenge_method,
       created_at = now()`,
    [token.userId, token.purpose, hash, token.challenge?.challenge ?? null, token.challenge?.method ?? null],
  )
  return { code, hash }
}

/** Deletes the token, so that it works once. Null when it is not valid. */
export async function useToken(tx: Transaction, hash: string, type: string): Promise<OneTimeToken | null> {
  const { rows } = await tx.query<OneTimeToken>(
    `delete from auth.one_time_tokens
     where token_hash = $1 and purpose = any($2) and created_at > now() - interval '1 hour' returning *`,
    [hash, PURPOSES[type] ?? []],
  )
  return rows[0] ?? null
}

export async function voidCodes(tx: Transaction, userId: string) {
  await tx.query('delete from auth.one_time_tokens where user_id = $1', [userId])
}
