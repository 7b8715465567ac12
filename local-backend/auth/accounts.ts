/*
 * Answers the account requests of a local sign-in service: signing up, signing in by password,
 * reading and changing the user, and signing out. Each handler takes its input from the
 * `AuthCall`, throws to refuse, and reaches the tables through the transaction that `asPlatform`
 * hands to its callback. Requests of a signed-in user pass `requireUser` first. Passwords are
 * hashed and compared outside those callbacks, so no transaction stays open for that work.
 */
import { randomUUID } from 'node:crypto'

import type { Transaction } from '@electric-sql/pglite'

import { textOf, type AuthCall, type Handler } from './call'
import { AuthError, invalid } from './errors'
import { mailCode } from './mailed-codes'
import { voidCodes } from './one-time-tokens'
import { checkPasswordStrength, hashPassword, isPasswordOf } from './passwords'
import { endSessions, isSessionOpen, startSession, type SignOutScope } from './sessions'
import {
  createUser,
  emailTaken,
  findUser,
  findUserByEmail,
  parseEmail,
  toUser,
  updateUser,
  type UserRow,
} from './users'

/** An address that has an account gets the same answer as a new one, but for its empty list of identities. */
export const signUp: Handler = async (call) => {
  const { email: address, data } = call.body
  if (!address) throw new AuthError(422, 'anonymous_provider_disabled', 'Anonymous sign-ins are disabled')
  // `textOf` turns anything but a string into '', so a missing password and one of the wrong type
  // are refused alike.
  const password = textOf(call.body.password)
  if (!password) throw invalid('Signup requires a valid password')
  const email = parseEmail(address)
  checkPasswordStrength(password)
  const passwordHash = await hashPassword(password)

  return call.database.asPlatform(async (tx) => {
    const existing = await findUserByEmail(tx, email)
    const now = new Date()
    if (existing?.email_confirmed_at) {
      // Exists only for the answer and is never stored. It replaces what would give the account
      // away, such as its id and dates, and no code is mailed. `Object(data)` makes a missing
      // `data` an empty object.
      const stranger: UserRow = {
        ...existing,
        id: randomUUID(),
        email_change: null,
        email_confirmed_at: null,
        raw_user_meta_data: Object(data),
        last_sign_in_at: null,
        created_at: now,
        updated_at: now,
      }
      return { ...toUser(stranger), confirmation_sent_at: now, identities: [] }
    }
    // Until the address is confirmed it may belong to somebody else, so a second password changes nothing.
    const user = existing ?? (await createUser(tx, { email, passwordHash, data }))
    await mailCode(tx, call, { type: 'signup', userId: user.id, to: email })
    return { ...toUser(user), confirmation_sent_at: now }
  })
}

export const signInWithPassword: Handler = async (call) => {
  const email = textOf(call.body.email).trim().toLowerCase()
  const user = await call.database.asPlatform((tx) => findUserByEmail(tx, email))
  // An unknown address and a wrong password get the same refusal. The check for confirmation comes
  // after it, so only someone with the right password learns that the address is unconfirmed.
  if (!user || !(await isPasswordOf(user.encrypted_password, textOf(call.body.password))))
    throw new AuthError(400, 'invalid_credentials', 'Invalid login credentials')
  if (!user.email_confirmed_at) throw new AuthError(400, 'email_not_confirmed', 'Email not confirmed')
  return call.database.asPlatform((tx) => startSession(tx, user.id, 'password', call.issuer))
}

/** The signed-in user. Refuses when the session of the token has ended. */
async function requireUser(
  tx: Transaction,
  { caller }: AuthCall,
): Promise<{ user: UserRow; sessionId: string }> {
  if (!caller.sub) throw new AuthError(403, 'bad_jwt', 'invalid claim: missing sub claim')
  const user = await findUser(tx, caller.sub)
  if (!user) throw new AuthError(403, 'user_not_found', 'User from sub claim in JWT does not exist')
  // A token can outlast its session, so the session itself is looked up on each call.
  if (!caller.session_id || !(await isSessionOpen(tx, caller.session_id)))
    throw new AuthError(403, 'session_not_found', 'Session from session_id claim in JWT does not exist')
  return { user, sessionId: caller.session_id }
}

export const getUser: Handler = (call) =>
  call.database.asPlatform(async (tx) => toUser((await requireUser(tx, call)).user))

/** A new password ends all other sessions and cancels mailed codes. A new address counts once it is confirmed. */
export const changeUser: Handler = async (call) => {
  const { body, database } = call
  const { user, sessionId } = await database.asPlatform((tx) => requireUser(tx, call))
  const password = textOf(body.password)
  const wantedEmail = body.email ? parseEmail(body.email) : user.email
  // Sending the current address counts as no change. Otherwise the lookup below would find the
  // user's own row and report the address as taken.
  const emailChange = wantedEmail === user.email ? undefined : wantedEmail
  if (password) {
    checkPasswordStrength(password)
    if (await isPasswordOf(user.encrypted_password, password)) {
      const message = 'New password should be different from the old password.'
      throw new AuthError(422, 'same_password', message)
    }
  }
  const passwordHash = password ? await hashPassword(password) : undefined

  return database.asPlatform(async (tx) => {
    // Comes before the writes, so a taken address is refused while sessions and codes are still
    // untouched.
    if (emailChange && (await findUserByEmail(tx, emailChange))) throw emailTaken()
    if (passwordHash) {
      await endSessions(tx, user.id, sessionId, 'others')
      // Has to run before `mailCode`: the other way round, it would also cancel the code just
      // mailed for a new address.
      await voidCodes(tx, user.id)
    }
    if (emailChange) await mailCode(tx, call, { type: 'email_change', userId: user.id, to: emailChange })
    return toUser(await updateUser(tx, user.id, { passwordHash, emailChange, data: body.data }))
  })
}

/**
 * Typed as `string[]` so that `includes` accepts any text from the query, while `satisfies` still
 * checks the entries against `SignOutScope`. The cast in `signOut` relies on that check.
 */
const SCOPES: string[] = ['global', 'local', 'others'] satisfies SignOutScope[]

export const signOut: Handler = async (call) => {
  // Without a scope the sign-out is 'global'.
  const scope = call.query.get('scope') ?? 'global'
  if (!SCOPES.includes(scope)) throw invalid(`Unsupported logout scope "${scope}"`)
  await call.database.asPlatform(async (tx) => {
    const { user, sessionId } = await requireUser(tx, call)
    await endSessions(tx, user.id, sessionId, scope as SignOutScope)
  })
  return new Response(null, { status: 204 })
}
