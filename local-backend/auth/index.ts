/*
 * Turns an HTTP request into one handler call and the handler's result into a response. Method and
 * path, plus the grant type for /token, form the key that picks a handler from a table. The
 * handler receives the database, issuer, query, parsed body, referer and caller in one object. A
 * plain result is sent as JSON, a Response goes out unchanged, and a thrown AuthError becomes a
 * refusal with its own status and code.
 */
import { json, type Context, type Service } from '../service'
import { changeUser, getUser, signInWithPassword, signOut, signUp } from './accounts'
import type { Handler } from './call'
import { AuthError, invalid } from './errors'
import { resendCode, sendOneTimeCode, sendRecoveryCode } from './mailed-codes'
import { getSettings, refusePasskeys, signInWithIdToken, startProviderSignIn } from './providers'
import { exchangeCode, followLink, refresh, verifyCode } from './verification'

const ROUTES: Record<string, Handler> = {
  'GET /settings': getSettings,
  'POST /signup': signUp,
  'POST /token?password': signInWithPassword,
  'POST /token?refresh_token': refresh,
  'POST /token?pkce': exchangeCode,
  'POST /token?id_token': signInWithIdToken,
  'GET /authorize': startProviderSignIn,
  'POST /otp': sendOneTimeCode,
  'POST /recover': sendRecoveryCode,
  'POST /resend': resendCode,
  'POST /verify': verifyCode,
  'GET /verify': followLink,
  'GET /user': getUser,
  'PUT /user': changeUser,
  'POST /logout': signOut,
}

async function readBody(request: Request): Promise<Record<string, unknown>> {
  const text = await request.text()
  if (!text) return {}
  try {
    // Object() turns a JSON null into {}, so handlers can read fields without a null check.
    return Object(JSON.parse(text)) as Record<string, unknown>
  } catch {
    throw new AuthError(400, 'bad_json', 'Could not parse request body as JSON')
  }
}

export function createAuthService({ database, url: address }: Context): Service {
  const issuer = `${address}/auth/v1`

  return async ({ request, url, path, caller }) => {
    // With grant_type=pkce the key becomes "POST /token?pkce". A missing grant type gives "?null",
    // which matches no route.
    const grant = path === '/token' ? `?${url.searchParams.get('grant_type')}` : ''
    const isPasskey = path === '/passkeys' || path.startsWith('/passkeys/')
    const handler = isPasskey ? refusePasskeys : ROUTES[`${request.method} ${path}${grant}`]
    try {
      // Must come before the 404, since an unknown grant is answered with 400.
      if (grant && !handler) throw invalid('unsupported_grant_type')
      if (!handler) return json({ message: `Nothing answers at ${path}` }, 404)
      const answer = await handler({
        database,
        issuer,
        query: url.searchParams,
        body: await readBody(request),
        referer: request.headers.get('referer'),
        caller,
      })
      return answer instanceof Response ? answer : json(answer)
    } catch (error) {
      if (error instanceof AuthError) return error.toResponse()
      throw error
    }
  }
}
