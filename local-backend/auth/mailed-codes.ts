/*
 * Makes one-time codes and mails them, for sign-in, recovery, sign-up and a change of address.
 * Each handler parses the address, looks up the account inside a transaction and hands the mail's
 * type and recipient to one shared function. That function stores the code's hash, builds a link
 * around the hash and sends both the link and the readable code. The handlers answer with an empty
 * object, whether or not a mail went out.
 */
import type { Transaction } from '@electric-sql/pglite'

import { challengeOf, textOf, type AuthCall, type Handler } from './call'
import { AuthError, invalid } from './errors'
import { sendCodeMail, type MailType } from './mails'
import { createCode, type Purpose } from './one-time-tokens'
import { chooseRedirect } from './redirects'
import { createUser, findUserByEmail, parseEmail } from './users'

/**
 * Sign-in and recovery share a purpose, and an account has one row per purpose, so a new sign-in
 * mail replaces an earlier recovery code and the reverse.
 */
const PURPOSES: Record<MailType, Purpose> = {
  signup: 'confirmation',
  magiclink: 'recovery',
  recovery: 'recovery',
  email_change: 'email_change',
}

export async function mailCode(
  tx: Transaction,
  call: AuthCall,
  mail: { type: MailType; userId: string; to: string },
) {
  // The hash covers the address together with the code, so it must be made with the address that
  // receives the mail.
  const { code, hash } = await createCode(tx, {
    userId: mail.userId,
    email: mail.to,
    purpose: PURPOSES[mail.type],
    challenge: challengeOf(call.body),
  })
  const link = new URL(`${call.issuer}/verify`)
  link.searchParams.set('token', hash)
  link.searchParams.set('type', mail.type)
  link.searchParams.set('redirect_to', chooseRedirect(call.query.get('redirect_to'), call.referer))
  sendCodeMail({ type: mail.type, to: mail.to, code, link: link.href })
}

/** Mails a code to sign in with. An unknown address gets an account only when the client allows it. */
export const sendOneTimeCode: Handler = async (call) => {
  const email = parseEmail(call.body.email)
  await call.database.asPlatform(async (tx) => {
    const existing = await findUserByEmail(tx, email)
    // Only a literal false forbids a new account; a missing create_user allows it.
    if (!existing && call.body.create_user === false)
      throw new AuthError(422, 'otp_disabled', 'Signups not allowed for otp')
    const user = existing ?? (await createUser(tx, { email, passwordHash: null, data: call.body.data }))
    // An unconfirmed account gets a "signup" mail, whose code confirms the address.
    const type = user.email_confirmed_at ? 'magiclink' : 'signup'
    await mailCode(tx, call, { type, userId: user.id, to: email })
  })
  return {}
}

/** An unknown address gets the same answer, so that nobody can find out who has an account. */
export const sendRecoveryCode: Handler = async (call) => {
  const email = parseEmail(call.body.email)
  await call.database.asPlatform(async (tx) => {
    const user = await findUserByEmail(tx, email)
    if (user) await mailCode(tx, call, { type: 'recovery', userId: user.id, to: email })
  })
  return {}
}

export const resendCode: Handler = async (call) => {
  const email = parseEmail(call.body.email)
  const type = textOf(call.body.type)
  if (type !== 'signup' && type !== 'email_change')
    throw invalid('Missing one of these types: signup, email_change, sms, phone_change')
  await call.database.asPlatform(async (tx) => {
    const user = await findUserByEmail(tx, email)
    // An unknown address ends in the same empty answer as a known one.
    if (!user) return
    if (type === 'signup' && !user.email_confirmed_at)
      await mailCode(tx, call, { type, userId: user.id, to: email })
    // The account is found by its current address, but the mail goes to the pending one.
    if (type === 'email_change' && user.email_change)
      await mailCode(tx, call, { type, userId: user.id, to: user.email_change })
  })
  return {}
}
