/*
 * Trades the proofs a person receives by mail, and refresh tokens, for sessions. `verifyCode` and
 * `followLink` both take a token through `useToken`, confirm the address and start the session
 * inside one transaction. When the token carries a code challenge, `followLink` stores a row in
 * `auth.flow_state` and hands out its `auth_code` instead, and `exchangeCode` later turns that
 * code into the session. The JSON handlers throw an `AuthError` on failure, while `followLink`
 * answers with a redirect either way.
 */
import { createHash } from 'node:crypto'

import type { Transaction } from '@electric-sql/pglite'

import { textOf, type Handler } from './call'
import { AuthError } from './errors'
import { hashCode, useToken, type OneTimeToken } from './one-time-tokens'
import { chooseRedirect } from './redirects'
import { refreshSession, startSession } from './sessions'
import { confirmEmail, findUser, parseEmail, takeOverNewEmail } from './users'

/**
 * A token for an email change moves the account to its new address; every other purpose confirms
 * the address it has. The token's user must still exist, because the result of `findUser` is used
 * unchecked.
 */
async function confirmAddress(tx: Transaction, token: OneTimeToken) {
  if (token.purpose !== 'email_change') return confirmEmail(tx, token.user_id)
  return takeOverNewEmail(tx, (await findUser(tx, token.user_id))!)
}

export const verifyCode: Handler = async ({ body, database, issuer }) => {
  const linkHash = textOf(body.token_hash)
  // A hash from a link is used as it came. Without one, the hash is derived from the address and
  // the typed code together, so a code only matches along with its address.
  const hash = linkHash || hashCode(parseEmail(body.email), textOf(body.token))
  return database.asPlatform(async (tx) => {
    const token = await useToken(tx, hash, textOf(body.type))
    if (!token) {
      const message = linkHash ? 'Email link is invalid or has expired' : 'Token has expired or is invalid'
      throw new AuthError(403, 'otp_expired', message)
    }
    await confirmAddress(tx, token)
    return startSession(tx, token.user_id, 'otp', issuer)
  })
}

const redirect = (address: string) => new Response(null, { status: 303, headers: { location: address } })

/** Opens the link of a mail. It leads back to the app, with the session in the address. */
export const followLink: Handler = async ({ query, referer, database, issuer }) => {
  const target = new URL(chooseRedirect(query.get('redirect_to'), referer))
  const type = query.get('type') ?? ''
  return database.asPlatform(async (tx) => {
    const token = await useToken(tx, query.get('token') ?? '', type)
    if (!token) {
      const failure = new URLSearchParams({
        error: 'access_denied',
        error_code: 'otp_expired',
        error_description: 'Email link is invalid or has expired',
      })
      // The failure is returned in the fragment rather than thrown, so the person lands in the
      // app, which can read the error there.
      target.hash = failure.toString()
      return redirect(target.href)
    }
    await confirmAddress(tx, token)
    if (token.code_challenge) {
      const { rows } = await tx.query<{ auth_code: string }>(
        `insert into auth.flow_state (user_id, code_challenge, code_challenge_method)
         values ($1, $2, $3) returning auth_code`,
        [token.user_id, token.code_challenge, token.code_challenge_method],
      )
      // The code goes into the query and no tokens enter the address. On its own it is not enough,
      // since `exchangeCode` also asks for the verifier.
      target.searchParams.set('code', rows[0]!.auth_code)
      return redirect(target.href)
    }
    const session = await startSession(tx, token.user_id, 'otp', issuer)
    const fragment = new URLSearchParams({
      access_token: session.access_token,
      expires_at: String(session.expires_at),
      expires_in: String(session.expires_in),
      refresh_token: session.refresh_token,
      token_type: session.token_type,
      type,
    })
    // Browsers do not send the fragment to a server, so the tokens are left to the page that
    // opens.
    target.hash = fragment.toString()
    return redirect(target.href)
  })
}

/**
 * A code that does not fit is passed to the query as null. In SQL `auth_code = null` is never
 * true, so malformed text ends in the same 404 as an unknown or expired code.
 */
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Only the app that asked for the link has the verifier, so nobody else can use the code. */
export const exchangeCode: Handler = async ({ body, database, issuer }) => {
  const code = textOf(body.auth_code)
  const verifier = textOf(body.code_verifier)
  return database.asPlatform(async (tx) => {
    const { rows } = await tx.query<{
      user_id: string
      code_challenge: string
      code_challenge_method: string
    }>(`select * from auth.flow_state where auth_code = $1 and created_at > now() - interval '5 minutes'`, [
      UUID.test(code) ? code : null,
    ])
    const flow = rows[0]
    if (!flow) {
      const message = 'invalid flow state, no valid flow state found'
      throw new AuthError(404, 'flow_state_not_found', message)
    }
    // With `s256` in any letter case, the stored challenge is the base64url SHA-256 of the
    // verifier. With any other method the verifier itself must equal the challenge.
    const isHashed = flow.code_challenge_method.toLowerCase() === 's256'
    const challenge = isHashed ? createHash('sha256').update(verifier).digest('base64url') : verifier
    if (challenge !== flow.code_challenge) {
      const message = 'code challenge does not match previously saved code verifier'
      throw new AuthError(400, 'bad_code_verifier', message)
    }
    // Deleting the row makes the code work once. A wrong verifier throws before this, so the row
    // then stays until its five minutes are over.
    await tx.query('delete from auth.flow_state where auth_code = $1', [code])
    return startSession(tx, flow.user_id, 'otp', issuer)
  })
}

export const refresh: Handler = async ({ body, database, issuer }) => {
  const answer = await database.asPlatform((tx) => refreshSession(tx, textOf(body.refresh_token), issuer))
  // `refreshSession` returns this error, because throwing it would undo the end of a stolen session.
  if (answer instanceof AuthError) throw answer
  return answer
}
