import { createClient, type SupabaseClient, type SupabaseClientOptions } from '@supabase/supabase-js'

import { settings } from '@/constants/settings'
import type { Database } from '@/types/database'
import { withTimeLimit } from '@/utils/time'
import { createTurns } from '@/utils/turns'

import { backendFetch, noAnswer } from './backend-fetch'
import { asyncStore } from './device/async-store'
import { REQUESTS_AT_ONCE } from './device/http'
import { webSocket } from './device/web-socket'
import { LargeSecureStore } from './large-secure-store'
import { mayDeviceBeOnline } from './online'

export const supabaseUrl = settings.supabaseUrl
export const supabaseAnonKey = settings.supabaseAnonKey

/** Over a dead connection a request would never end, and its caller would never use the data on the device. */
const LIMIT_MS = 20_000

/**
 * Android sends five requests at a time. Over a slow line lists and notices would fill all five, and an order would
 * wait behind them. So they leave two free for orders, sales and what the kitchen is to cook.
 */
const takeTurn = createTurns(REQUESTS_AT_ONCE - 2)
const URGENT = /\/(rpc\/(?!online_orders|sum_|catalog_changes|get_)|ticket_rounds)/

type Options = SupabaseClientOptions<'public'>

type AuthOptions = NonNullable<Options['auth']>
type Auth = AuthOptions & Required<Pick<AuthOptions, 'storage'>>

function connect(url: string, key: string, auth: Auth, transport?: unknown) {
  async function renewSession(): Promise<string> {
    // Otherwise the client would wait a minute before its next try.
    client.auth['lastRefreshFailure'] = null
    const { data } = await client.auth.getSession()
    if (!data.session) throw noAnswer()
    return data.session.access_token
  }

  /**
   * For a minute after the session could not be renewed, the client sends requests without it. The backend refuses
   * them all, which would look like a refusal of the ticket or sale itself. So the session is renewed here first. If
   * that fails, it counts as no answer.
   */
  const fetchAsUser: typeof fetch = async (input, init) => {
    const headers = new Headers(init?.headers)
    const lacksSession =
      headers.get('Authorization') === `Bearer ${key}` && !String(input).includes('/auth/v1/')
    if (!lacksSession || !(await auth.storage.getItem(client.auth['storageKey'])))
      return backendFetch(input, init)
    // The caller may have stopped waiting while the client tried to renew the session.
    if (init?.signal?.aborted || !(await mayDeviceBeOnline())) throw noAnswer()
    headers.set('Authorization', `Bearer ${await renewSession()}`)
    return backendFetch(input, { ...init, headers })
  }

  const client: SupabaseClient<Database> = createClient<Database>(url, key, {
    db: { timeout: LIMIT_MS },
    global: { fetch: fetchAsUser },
    auth: { ...auth, detectSessionInUrl: false, experimental: { passkey: true } },
    realtime: { transport: transport as NonNullable<Options['realtime']>['transport'] },
  })
  const { rest } = client as unknown as { rest: { retry: boolean; fetch: typeof fetch } }
  // The library repeats a failed read for 7 seconds, and a cashier would wait. It has a switch for single requests
  // only. When `createClient` takes one, use that.
  rest.retry = false
  const ask = rest.fetch
  rest.fetch = (input, init) => {
    // The library's own limit leaves out the wait for a session that is being renewed, which takes up to 40 seconds.
    const askInTime = () =>
      withTimeLimit(ask(input, init), LIMIT_MS, () => {
        throw noAnswer()
      })
    if (URGENT.test(String(input))) return askInTime()
    return takeTurn(async (hasWaited) => {
      // On a line that has died meanwhile, those that waited would hang one after another.
      if (hasWaited && !(await mayDeviceBeOnline())) throw noAnswer()
      return askInTime()
    })
  }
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
    // Without settings the app goes on offline: every call of this client fails, as no name under .invalid exists.
    const auth = { storage: asyncStore, autoRefreshToken: false, persistSession: false }
    return connect('https://backend.invalid', 'placeholder', auth, NoSocket)
  }
}

/** The register's backend client. */
export const supabase = createBackendClient()

/**
 * A second client, for somebody who proves an account with a password. Its session is not stored, and the register's
 * stays as it is.
 */
export const createPassingClient = (): SupabaseClient<Database> =>
  connect(supabaseUrl, supabaseAnonKey, {
    storage: { getItem: () => null, setItem: () => undefined, removeItem: () => undefined },
    storageKey: 'passing',
    autoRefreshToken: false,
    persistSession: false,
  })
