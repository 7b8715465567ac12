import type { User } from '@supabase/supabase-js'

import { requestCode } from '@/services/domain/auth/mailed-codes'
import { createPassingClient } from '@/services/platform/supabase'
import { codeOf, RefusedError } from '@/utils/errors'

import { cacheMember, TAKEN_PIN_MESSAGE, withRole } from './members'

/** What proves an account: its password, or a code that was mailed to its address. */
export type Means = 'password' | 'code'

const REFUSALS: Record<string, string> = {
  invalid_credentials: 'Incorrect password. Please try again.',
  otp_expired: 'That code is wrong or has expired.',
  over_email_send_rate_limit: 'A code was mailed just now. Please wait a minute before you ask for another.',
  over_request_rate_limit: 'Too many attempts. Please wait a few minutes.',
}

const explain = (error: unknown): unknown => {
  const text = REFUSALS[codeOf(error) ?? '']
  return text ? new RefusedError(text) : error
}

type Account = Pick<User, 'id' | 'email'>

export const mailOwnerCode = ({ email = '' }: Account): Promise<void> =>
  requestCode(email).catch((error: unknown) => {
    throw explain(error)
  })

/**
 * The staff work in the owner's session, so that does not prove who is at the register. The owner signs in once more,
 * and the passcode is set in that new session.
 */
async function prove({ id, email = '' }: Account, means: Means, secret: string) {
  const client = createPassingClient()
  const { data, error } =
    means === 'password'
      ? await client.auth.signInWithPassword({ email, password: secret })
      : await client.auth.verifyOtp({ email, token: secret, type: 'email' })
  if (error) throw explain(error)
  if (data.user?.id !== id) throw new RefusedError('This register belongs to another account.')
  return client
}

interface NewPasscode {
  means: Means
  secret: string
  passcode: string
}

/** Returns a function that sets a new passcode. A mailed code works only once, so another try needs no new one. */
export function createPasscodeChange(account: Account) {
  let proven: { secret: string; client: Awaited<ReturnType<typeof prove>> } | undefined

  return async ({ means, secret, passcode }: NewPasscode): Promise<void> => {
    if (proven?.secret !== secret) proven = { secret, client: await prove(account, means, secret) }
    const { client } = proven
    const owner = { owner_user_id: account.id, requested_pin: passcode }
    const { data: memberId, error } = await client.rpc('ensure_owner_team_member', owner)
    if (error) throw codeOf(error) === '23505' ? new RefusedError(TAKEN_PIN_MESSAGE) : error
    const { data } = await client
      .from('team_members')
      .select(withRole)
      .eq('id', memberId)
      .single()
      .throwOnError()
    await cacheMember(data)
    void client.auth.signOut({ scope: 'local' })
  }
}
