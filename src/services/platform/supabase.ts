import { createClient, type SupabaseClient, type SupabaseClientOptions } from '@supabase/supabase-js'

import { settings } from '@/constants/settings'
import type { Database } from '@/types/database'

import { backendFetch } from './backend-fetch'
import { asyncStore } from './device/async-store'
import { webSocket } from './device/web-socket'
import { LargeSecureStore } from './large-secure-store'

export const supabaseUrl = settings.supabaseUrl
export const supabaseAnonKey = settings.supabaseAnonKey

type Options = SupabaseClientOptions<'public'>

function connect(url: string, key: string, auth: Options['auth'], transport?: unknown) {
  const client = createClient<Database>(url, key, {
    // A request over a dead link would never end by itself, and its caller never turn to the data on the device.
    db: { timeout: 20_000 },
    global: { fetch: backendFetch },
    auth: { ...auth, detectSessionInUrl: false, experimental: { passkey: true } },
    realtime: { transport: transport as NonNullable<Options['realtime']>['transport'] },
  })
  // Nor may that caller wait for the 7 seconds in which the library repeats a failed read. It offers the switch
  // only one request at a time; pass it to `createClient` when that takes it.
  ;(client as unknown as { rest: { retry: boolean } }).rest.retry = false
  return client
}

class NoSocket {
  constructor() {
    throw new Error('There is no backend to connect to')
  }
}

function createBackendClient(): SupabaseClient<Database> {
  if (!supabaseAnonKey) {
    console.error('Missing settings: EXPO_PUBLIC_SUPABASE_URL, EXPO_PUBLIC_SUPABASE_ANON_KEY')
  }
  try {
    const auth = { storage: LargeSecureStore, autoRefreshToken: true, persistSession: true }
    const client = connect(supabaseUrl, supabaseAnonKey, auth, webSocket)
    console.log('Supabase client initialized successfully')
    return client
  } catch (error) {
    console.error('Failed to initialize Supabase client:', error)
    // Every call of this one fails, so that callers go on without a backend: no name under .invalid exists.
    const auth = { storage: asyncStore, autoRefreshToken: false, persistSession: false }
    return connect('https://backend.invalid', 'placeholder', auth, NoSocket)
  }
}

/** The one client of the backend. */
export const supabase = createBackendClient()
