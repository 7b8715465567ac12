/*
 * Makes sure that the signed-in owner has a member record, by a backend procedure that may exist
 * in several forms. The exported function checks the PIN and the session, then ensure() calls the
 * newest form and chooses a fallback by the error it gets. With a PIN, the fallback is the same
 * procedure without it and an update of the row; without one, it is an older procedure. Backend
 * failures travel as values up to the exported function, which logs them and returns false.
 */
import { supabase } from '@/services/platform/supabase'

import { requireUserId } from '@/services/domain/shared/backend-reads'

interface Failure {
  code: string
  message: string
}

/**
 * Only the message is put in lower case, so the words must be passed that way. All of them must
 * occur, in any order.
 */
const says = (error: Failure, ...words: string[]) =>
  words.every((word) => error.message.toLowerCase().includes(word))

/** For a backend whose procedure does not take a PIN yet. */
async function ensureThenSetPin(ownerId: string, pin: string) {
  const ensured = await supabase.rpc('ensure_owner_team_member', { owner_user_id: ownerId })
  if (ensured.error) return ensured
  const { data, error } = await supabase
    .from('team_members')
    .update({ pin_code: pin, updated_at: new Date().toISOString() })
    .match({ business_owner_id: ownerId, user_id: ownerId })
    .select('id')
    .maybeSingle()
  // An update that matches no row gives neither data nor an error. That becomes a failure of its
  // own below, so that a PIN that was not saved does not pass for success.
  if (error || data) return { data: data?.id, error }
  const message = 'The owner profile was created, but its passcode could not be saved.'
  return { data: null, error: { code: 'OWNER_PIN_UPDATE_FAILED', message } }
}

async function ensure(
  ownerId: string,
  pin?: string | null,
): Promise<{ data?: unknown; error: Failure | null }> {
  // Without a PIN the key is left out, not sent as null, so a procedure that knows only
  // owner_user_id still fits the call.
  const request = { owner_user_id: ownerId, ...(pin != null && { requested_pin: pin }) }
  const answer = await supabase.rpc('ensure_owner_team_member', request)
  const { error } = answer
  if (!error) return answer
  if (pin != null) {
    // PostgREST answers PGRST202 when no function fits the name and the arguments that were sent.
    // Other refusals go back to the caller without a second attempt.
    const takesNoPin = error.code === 'PGRST202' || says(error, 'ensure_owner_team_member', 'requested_pin')
    return takesNoPin ? ensureThenSetPin(ownerId, pin) : answer
  }
  if (!says(error, 'function', 'does not exist')) return answer
  return supabase.rpc('ensure_owner_role_and_member', { owner_user_id: ownerId })
}

/**
 * The business owner is a member of the own team, with a PIN like everybody: makes that member where it is missing
 * and gives it the PIN, if one is passed. False when that could not be done.
 */
export async function ensureOwnerTeamMember(pin?: string | null): Promise<boolean> {
  try {
    const ownerId = await requireUserId()
    if (pin != null && !/^[0-9]{4}$/.test(pin)) throw new Error('Owner passcode must be exactly 4 digits')
    const { data: auth } = await supabase.auth.getSession()
    // The id on the device and the one in the session can differ while accounts change. The
    // procedure would then be asked for an owner whom the session does not stand for.
    if (auth.session?.user.id !== ownerId) {
      console.warn('[TeamService] Skipping owner-team-member ensure due to auth/session mismatch')
      return false
    }
    const { data, error } = await ensure(ownerId, pin)
    if (!error) {
      console.log('Owner team member ensured with ID:', data)
      return true
    }
    if (says(error, 'row level security')) {
      console.warn('[TeamService] Owner team member ensure blocked by RLS during transition:', error.message)
    } else {
      console.error('Error calling ensure owner team member function:', error)
    }
  } catch (error) {
    console.error('Error ensuring owner team member:', error)
  }
  return false
}
