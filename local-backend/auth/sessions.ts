/*
 * Starts, refreshes and ends sessions. A session is a database row with a chain of refresh tokens,
 * each pointing to its parent, and a signed access token that names the session. Starting and
 * refreshing both end in the same function, which signs the access token and shapes the answer for
 * the client. Ending a session deletes its row, after which its refresh tokens are no longer
 * found.
 */
import { randomBytes } from 'node:crypto'

import type { Transaction } from '@electric-sql/pglite'

import { signToken } from '../tokens'
import { AuthError } from './errors'
import { findUser, toUser, type UserRow } from './users'

const ACCESS_SECONDS = 3600

interface SessionRow {
  id: string
  user_id: string
  method: string
  created_at: Date
}

function toSession(user: UserRow, session: SessionRow, refreshToken: string, issuer: string) {
  const now = Math.floor(Date.now() / 1000)
  const expiresAt = now + ACCESS_SECONDS
  // The amr timestamp is the start of the session, not the time of this token, so it stays the
  // same through refreshes, while iat and exp move on.
  const accessToken = signToken({
    iss: issuer,
    aud: 'authenticated',
    sub: user.id,
    role: 'authenticated',
    email: user.email,
    app_metadata: user.raw_app_meta_data,
    user_metadata: user.raw_user_meta_data,
    session_id: session.id,
    aal: 'aal1',
    amr: [{ method: session.method, timestamp: Math.floor(session.created_at.getTime() / 1000) }],
    is_anonymous: false,
    iat: now,
    exp: expiresAt,
  })
  return {
    access_token: accessToken,
    token_type: 'bearer',
    expires_in: ACCESS_SECONDS,
    expires_at: expiresAt,
    refresh_token: refreshToken,
    user: toUser(user),
  }
}

export type Session = ReturnType<typeof toSession>

/**
 * The parent is null for a session's first token. Later it is the token that was exchanged, which
 * lets a repeated request find its successor.
 */
async function addRefreshToken(tx: Transaction, sessionId: string, parent: string | null): Promise<string> {
  const token = randomBytes(9).toString('base64url')
  await tx.query('insert into auth.refresh_tokens (token, session_id, parent) values ($1, $2, $3)', [
    token,
    sessionId,
    parent,
  ])
  return token
}

export async function startSession(
  tx: Transaction,
  userId: string,
  method: 'password' | 'otp',
  issuer: string,
): Promise<Session> {
  // Runs before the answer is built, so that the returned user already shows this sign-in. The id
  // must belong to an existing account.
  const { rows: users } = await tx.query<UserRow>(
    'update auth.users set last_sign_in_at = now() where id = $1 returning *',
    [userId],
  )
  const { rows: sessions } = await tx.query<SessionRow>(
    'insert into auth.sessions (user_id, method) values ($1, $2) returning *',
    [userId, method],
  )
  return toSession(users[0]!, sessions[0]!, await addRefreshToken(tx, sessions[0]!.id, null), issuer)
}

interface RefreshTokenRow {
  token: string
  session_id: string
  used: boolean
}

/**
 * The session with new tokens. A refresh token that was used before ends its session, since somebody may have stolen
 * it. Only the newest token's parent may come again: on a bad connection, the answer to its first use gets lost.
 */
export async function refreshSession(
  tx: Transaction,
  refreshToken: string,
  issuer: string,
): Promise<Session | AuthError> {
  const { rows: tokens } = await tx.query<RefreshTokenRow>(
    'select token, session_id, used from auth.refresh_tokens where token = $1',
    [refreshToken],
  )
  const token = tokens[0]
  if (!token) {
    const message = 'Invalid Refresh Token: Refresh Token Not Found'
    // Refusals are returned, not thrown, because a throw would roll back the transaction, and with
    // it the deletion of a session further down.
    return new AuthError(400, 'refresh_token_not_found', message)
  }
  const { rows: sessions } = await tx.query<SessionRow>('select * from auth.sessions where id = $1', [
    token.session_id,
  ])
  const session = sessions[0]!
  const user = (await findUser(tx, session.user_id))!

  if (token.used) {
    // Say A was exchanged for B. While B is unused, A returns B again. Once B was exchanged for C,
    // A has no unused child, so the session ends and C stops working too.
    const { rows: children } = await tx.query<{ token: string }>(
      'select token from auth.refresh_tokens where parent = $1 and not used',
      [token.token],
    )
    if (children[0]) return toSession(user, session, children[0].token, issuer)
    await tx.query('delete from auth.sessions where id = $1', [session.id])
    return new AuthError(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
  }

  // Marking the old token and adding its child belong in one transaction; a used token without a
  // child would end the session on a retry.
  await tx.query('update auth.refresh_tokens set used = true where token = $1', [token.token])
  return toSession(user, session, await addRefreshToken(tx, session.id, token.token), issuer)
}

/**
 * An access token can outlive its session until it expires, so its signature alone does not show
 * that the session still exists.
 */
export async function isSessionOpen(tx: Transaction, id: string): Promise<boolean> {
  const { rows } = await tx.query('select 1 from auth.sessions where id = $1', [id])
  return rows.length > 0
}

export type SignOutScope = 'global' | 'local' | 'others'

export async function endSessions(tx: Transaction, userId: string, sessionId: string, scope: SignOutScope) {
  // "global" reaches the else branch and deletes every session of the user, including the current
  // one.
  await tx.query(
    `delete from auth.sessions where user_id = $1 and case $3
       when 'local' then id = $2
       when 'others' then id <> $2
       else true end`,
    [userId, sessionId, scope],
  )
}
