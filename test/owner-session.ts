import './register-settings'

import {
  executeSelectQuery,
  safeExecuteQuery,
  updateCurrentUserId,
} from '@/services/platform/database/engine'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import type { Location } from '@/types/location'

import { backend, signUpOwner } from './backend'

// Import this file before anything of the app

/** A new owner on this register's own client. */
export async function signInNewOwner(): Promise<string> {
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  updateCurrentUserId(data.user.id)
  return data.user.id
}

/** Makes a new location the current one. The backend does not know it. */
export function openShop(id = randomUUID()): string {
  useLocationStore.setState({ currentLocation: { id } as Location })
  return id
}

export function goOffline(): void {
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  jest.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Network request failed'))
}

/** Ends what `goOffline` and spies began, and empties the outbox. */
export async function goOnline(): Promise<void> {
  jest.restoreAllMocks()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  await safeExecuteQuery('DELETE FROM sync_queue')
}

/** The owner's next request of this kind is refused by the backend, by the platform before it (403), or never answered. */
export async function failNext(
  user: string,
  method: string,
  table: string,
  status: 400 | 403 | 'hang' | 'drop' = 403,
): Promise<void> {
  const fault = { user, method, path: `/rest/v1/${table}`, status }
  await fetch(`${backend.url}/test/faults`, { method: 'POST', body: JSON.stringify(fault) })
}

interface Waiting {
  table_name: string
  operation: string
  record_id: string
  data: Record<string, unknown> | null
}

export async function readOutbox(): Promise<Waiting[]> {
  const rows = await executeSelectQuery<Omit<Waiting, 'data'> & { data: string | null }>(
    'SELECT table_name, operation, record_id, data FROM sync_queue ORDER BY rowid',
  )
  return rows.map((row) => ({ ...row, data: row.data && JSON.parse(row.data) }))
}
