import { supabase } from '@/services/platform/supabase'

/** The signed-in user's id as the backend confirms it just now: offline there is none. */
export async function requireConfirmedUserId(): Promise<string> {
  const { data } = await supabase.auth.getUser()
  if (!data.user) throw new Error('User not authenticated')
  return data.user.id
}
