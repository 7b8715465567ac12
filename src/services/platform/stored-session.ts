import type { Session } from '@supabase/supabase-js'

import { parseJsonRecord } from '@/utils/json'

import { LargeSecureStore } from './large-secure-store'
import { supabase } from './supabase'

const itemName = () => supabase.auth['storageKey']

/**
 * The session that the backend client keeps on this device, also one that has expired. The client itself answers
 * only after it has renewed such a one, and without a network it gives up on that after half a minute.
 */
export async function findStoredSession(): Promise<Session | null> {
  const session = parseJsonRecord(await LargeSecureStore.getItem(itemName())) as Partial<Session> | null
  return session?.access_token && session.user?.id ? (session as Session) : null
}

/** What the client is asked next it answers as signed out; a renewal under way ends without effect. */
export const forgetStoredSession = (): Promise<void> => LargeSecureStore.removeItem(itemName())
