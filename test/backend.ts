import { randomUUID } from 'node:crypto'

import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import WebSocket from 'ws'

import { serviceRoleKey } from '../local-backend/tokens'

interface BackendAddress {
  url: string
  anonKey: string
  mailUrl: string
}

export const backend = JSON.parse(process.env.TEST_BACKEND ?? '{}') as BackendAddress

// The client leaves a timer of ten seconds behind whenever it disconnects from realtime: a run must not wait for it.
const startTimer = globalThis.setTimeout
globalThis.setTimeout = ((...timer: Parameters<typeof startTimer>) =>
  startTimer(...timer).unref()) as typeof startTimer

const connect = (key: string) =>
  createClient(backend.url, key, {
    auth: { persistSession: false, autoRefreshToken: false },
    realtime: { transport: WebSocket as never },
  })

/** A client without a session. */
export const anonymous = () => connect(backend.anonKey)

/** Past all row rules, as server functions and operators are. */
export const operator = () => connect(serviceRoleKey)

export interface Account {
  client: SupabaseClient
  userId: string
  email: string
  password: string
}

/** A new business owner with a confirmed address, signed in. */
export async function signUpOwner(): Promise<Account> {
  const email = `${randomUUID()}@example.com`
  const password = 'correct horse'
  const client = anonymous()
  const signUp = await client.auth.signUp({ email, password })
  if (signUp.error) throw signUp.error
  const mails = (await (await fetch(`${backend.mailUrl}?to=${email}`)).json()) as { code: string }[]
  const { data, error } = await client.auth.verifyOtp({ email, token: mails[0]!.code, type: 'email' })
  if (error) throw error
  return { client, userId: data.user!.id, email, password }
}
