import '@test/register-settings'

import type { Session } from '@supabase/supabase-js'

import { backend, signUpOwner } from '@test/backend'
import { randomUUID } from './device/random'
import { openSqlite } from './device/sqlite'
import { LargeSecureStore } from './large-secure-store'
import {
  clearAuthDataFromSQLite,
  ensureOnlineSupabaseSession,
  getAuthDataFromSQLite,
  OFFLINE_ACCESS_TOKEN,
  storeAuthDataInSQLite,
  syncUserProfile,
  updateLocalProfileDataInAuth,
} from './offline-auth'
import { supabase } from './supabase'

const sessionItem = `sb-${new URL(backend.url).hostname.split('.')[0]}-auth-token`
const readRow = async (id: string) =>
  (await openSqlite('dunox_offline.db')).first<Record<string, string>>(
    'SELECT * FROM auth_data WHERE id = ?',
    [id],
  )

async function signIn(): Promise<Session> {
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  return data.session
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(async () => {
  await clearAuthDataFromSQLite()
  await LargeSecureStore.removeItem(sessionItem)
  jest.restoreAllMocks()
})

test('a table of an earlier version gets its missing columns', async () => {
  const database = await openSqlite('dunox_offline.db')
  await database.exec(
    'CREATE TABLE auth_data (id TEXT PRIMARY KEY, email TEXT, user_metadata TEXT, created_at TEXT, updated_at TEXT)',
  )
  await storeAuthDataInSQLite({ id: 'u1' })
  expect(await getAuthDataFromSQLite()).toMatchObject({ id: 'u1', expires_at: null })
})

test('the user who signed in last is stored, with tokens that the file does not show', async () => {
  await storeAuthDataInSQLite({ id: randomUUID() })
  const id = randomUUID()
  await storeAuthDataInSQLite({ id }, { access_token: 'access ☕', refresh_token: 'refresh', expires_at: 17 })

  expect(await getAuthDataFromSQLite()).toMatchObject({
    id,
    email: '',
    user_metadata: {},
    profile_data: {},
    access_token: 'access ☕',
    refresh_token: 'refresh',
    expires_at: 17,
  })
  expect(JSON.stringify(await readRow(id))).not.toMatch(/access ☕|refresh"/)

  await clearAuthDataFromSQLite()
  expect(await getAuthDataFromSQLite()).toBeNull()
})

test('a damaged row still tells who the user is', async () => {
  const id = randomUUID()
  await storeAuthDataInSQLite({ id }, { access_token: 'a'.repeat(300), refresh_token: 'r' })
  const database = await openSqlite('dunox_offline.db')
  await database.run("UPDATE auth_data SET user_metadata = '{', access_token = ? WHERE id = ?", [
    'ff'.repeat(300),
    id,
  ])
  expect(await getAuthDataFromSQLite()).toMatchObject({
    id,
    user_metadata: '{',
    profile_data: '{}',
    access_token: null,
    refresh_token: 'r',
  })
})

test('the profile is copied from the backend, and from changes made here', async () => {
  const { user } = await signIn()
  await supabase.from('profiles').upsert({ id: user.id, business_name: 'Mama Asha' })
  await storeAuthDataInSQLite(user)
  expect(await getAuthDataFromSQLite()).toMatchObject({ profile_data: { business_name: 'Mama Asha' } })

  await updateLocalProfileDataInAuth(user.id, { business_name: 'Baba Juma' })
  expect(await getAuthDataFromSQLite()).toMatchObject({ profile_data: { business_name: 'Baba Juma' } })
  await syncUserProfile(user.id)
  expect(await getAuthDataFromSQLite()).toMatchObject({ profile_data: { business_name: 'Mama Asha' } })
})

describe('the backend session after an offline start', () => {
  test('comes back from the cached tokens, and the cache follows their renewal', async () => {
    const session = await signIn()
    await storeAuthDataInSQLite(session.user, { ...session, expires_at: 0 })
    await LargeSecureStore.removeItem(sessionItem)

    expect(await ensureOnlineSupabaseSession()).toBe(true)
    expect((await supabase.auth.getUser()).data.user?.id).toBe(session.user.id)
    const { data } = await supabase.auth.getSession()
    expect(await getAuthDataFromSQLite()).toMatchObject({
      access_token: data.session!.access_token,
      refresh_token: data.session!.refresh_token,
      expires_at: data.session!.expires_at,
    })
  })

  test.each([
    { why: 'nothing is cached', tokens: undefined },
    {
      why: 'the backend no longer accepts the tokens',
      tokens: { access_token: 'a.b.c', refresh_token: 'gone' },
    },
    {
      why: 'only the offline marker is there',
      tokens: { access_token: OFFLINE_ACCESS_TOKEN, refresh_token: 'x' },
    },
  ])('does not when $why', async ({ tokens }) => {
    await storeAuthDataInSQLite({ id: randomUUID() }, tokens)
    expect(await ensureOnlineSupabaseSession()).toBe(false)
  })
})
