import type { Session } from '@supabase/supabase-js'

import { parseJsonRecord } from '@/utils/json'

import { LargeSecureStore } from './large-secure-store'
import { supabase } from './supabase'

const itemName = () => supabase.auth['storageKey']

/**
 * The backend client's session as it is stored on this device, also when it has expired. The client itself would
 * renew it first, and without a network that takes half a minute to fail.
 */
export async function findStoredSession(): Promise<Session | null> {
  const session = parseJsonRecord(await LargeSecureStore.getItem(itemName())) as Partial<Session> | null
  return session?.access_token && session.user?.id ? (session as Session) : null
}

/** Signs out the client on this device. A renewal under way has no effect. */
export const forgetStoredSession = (): Promise<void> => LargeSecureStore.removeItem(itemName())
