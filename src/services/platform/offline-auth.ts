import type { Session, User } from '@supabase/supabase-js'

import { getDatabase as getLocalDatabase, getDatabaseError, initDatabase } from './database/engine'
import type { SqliteConnection } from './device/sqlite-driver'
import { createTaskQueue } from './device/task-queue'
import { decryptText, encryptText } from './large-secure-store'
import { supabase } from './supabase'

/** The token of the session that the app makes for itself when it starts offline. The backend does not accept it. */
export const OFFLINE_ACCESS_TOKEN = 'imkyxrv-mttjq-mxyujmo'

type StoredUser = Pick<User, 'id'> &
  Partial<Pick<User, 'email' | 'user_metadata' | 'created_at' | 'last_sign_in_at'>>
type StoredSession = Partial<Pick<Session, 'access_token' | 'refresh_token' | 'expires_at'>>

interface AuthRow {
  id: string
  email: string
  user_metadata: string
  created_at: string
  last_sign_in_at: string
  updated_at: string
  profile_data: string | null
  access_token: string | null
  refresh_token: string | null
  expires_at: number | null
}

/** The user who last signed in on this device. A column without valid JSON comes as its text. */
export interface AuthData extends Omit<AuthRow, 'user_metadata' | 'profile_data'> {
  user_metadata: Record<string, unknown> | string
  profile_data: Record<string, unknown> | string | null
}

async function getDatabase(): Promise<SqliteConnection> {
  const opened = (await initDatabase()) && getLocalDatabase()
  if (!opened) throw new Error(getDatabaseError() ?? 'The local database is not available')
  return opened
}

// A token's key and its ciphertext are in two stores. Between their two writes they do not fit together.
const inTurn = createTaskQueue()

type TokenColumn = 'access_token' | 'refresh_token'

const keyName = (userId: string, column: TokenColumn) => `auth_data.${userId}.${column}`

async function readToken(row: AuthRow, column: TokenColumn): Promise<string | null> {
  const ciphertext = row[column]
  if (!ciphertext) return null
  try {
    return await decryptText(keyName(row.id, column), ciphertext)
  } catch (error) {
    // Working offline takes no token.
    console.warn(`The cached ${column} cannot be read:`, error)
    return null
  }
}

/** Saves who signed in, so that the app can start offline. */
export async function storeAuthDataInSQLite(
  user: StoredUser | null | undefined,
  session?: StoredSession | null,
): Promise<void> {
  if (!user) return
  try {
    const opened = await getDatabase()
    await inTurn(async () => {
      const seal = async (column: TokenColumn) => {
        const token = session?.[column]
        return token ? encryptText(keyName(user.id, column), token) : null
      }
      const now = new Date().toISOString()
      const row: AuthRow = {
        id: user.id,
        email: user.email ?? '',
        user_metadata: JSON.stringify(user.user_metadata ?? {}),
        created_at: user.created_at ?? now,
        last_sign_in_at: user.last_sign_in_at ?? now,
        updated_at: now,
        profile_data: '{}',
        access_token: await seal('access_token'),
        refresh_token: await seal('refresh_token'),
        expires_at: session?.expires_at ?? null,
      }
      const columns = Object.keys(row)
      await opened.run(
        `INSERT OR REPLACE INTO auth_data (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
        Object.values(row),
      )
    })
    console.log('Auth data stored successfully for offline use')
  } catch (error) {
    console.error('Error storing auth data:', error)
    throw error
  }
  await syncUserProfile(user.id)
}

/** Saves a copy of the backend's profile with the user. Never throws. */
export async function syncUserProfile(userId: string): Promise<void> {
  try {
    const opened = await getDatabase()
    const { data, error } = await supabase.from('profiles').select('*').eq('id', userId).maybeSingle()
    if (error && error.code !== 'PGRST116') {
      console.error('Error fetching user profile:', error)
    } else if (data) {
      await opened.run('UPDATE auth_data SET profile_data = ? WHERE id = ?', [JSON.stringify(data), userId])
      console.log('User profile data synced for offline use')
    } else {
      console.log(`No profile data found for user ${userId} to sync.`)
    }
  } catch (error) {
    console.error('Error syncing user profile:', error)
  }
}

async function findNewestRow(opened: SqliteConnection): Promise<AuthRow | null> {
  try {
    return await opened.first<AuthRow>('SELECT * FROM auth_data ORDER BY updated_at DESC, rowid DESC LIMIT 1')
  } catch (error) {
    console.warn('Error with updated_at query, trying without ordering', error)
    return opened.first<AuthRow>('SELECT * FROM auth_data LIMIT 1')
  }
}

function parseColumns(row: AuthRow): Pick<AuthData, 'user_metadata' | 'profile_data'> {
  const parsed: Pick<AuthData, 'user_metadata' | 'profile_data'> = {
    user_metadata: row.user_metadata,
    profile_data: row.profile_data,
  }
  try {
    parsed.user_metadata = JSON.parse(row.user_metadata)
    if (row.profile_data) parsed.profile_data = JSON.parse(row.profile_data)
  } catch (error) {
    console.error('Failed to parse user metadata or profile data', error)
  }
  return parsed
}

/** The user who signed in last, or null. Never throws. */
export async function getAuthDataFromSQLite(): Promise<AuthData | null> {
  try {
    const opened = await getDatabase()
    return await inTurn(async () => {
      const row = await findNewestRow(opened)
      return (
        row && {
          ...row,
          ...parseColumns(row),
          access_token: await readToken(row, 'access_token'),
          refresh_token: await readToken(row, 'refresh_token'),
        }
      )
    })
  } catch (error) {
    console.error('Error retrieving auth data:', error)
    return null
  }
}

const isReal = (session: Session | null | undefined): session is Session =>
  Boolean(session?.access_token) && session?.access_token !== OFFLINE_ACCESS_TOKEN

/** Without this copy only the next offline start lacks its tokens, so a failure does not matter here. */
const keepCopy = (session: Session) =>
  storeAuthDataInSQLite(session.user, session).catch((error) =>
    console.warn('[syncOfflineData] The restored session was not cached:', error),
  )

const findUsableSession = async () => (await supabase.auth.getSession()).data.session

/**
 * After an offline start the backend client has no session. This gives it the saved one, or renews it. True when the
 * client then has a real session.
 */
export async function ensureOnlineSupabaseSession(): Promise<boolean> {
  try {
    if (isReal(await findUsableSession())) return true

    const cached = await getAuthDataFromSQLite()
    if (cached?.access_token && cached.refresh_token) {
      const { access_token, refresh_token } = cached
      const { data, error } = await supabase.auth.setSession({ access_token, refresh_token })
      if (error) console.warn('[syncOfflineData] Cached Supabase session restore failed:', error.message)
      if (isReal(data.session)) {
        await keepCopy(data.session)
        return true
      }
    }

    const { data, error } = await supabase.auth.refreshSession()
    if (error) console.warn('[syncOfflineData] Session refresh before sync failed:', error.message)
    if (isReal(data.session)) {
      await keepCopy(data.session)
      return true
    }
    return isReal(await findUsableSession())
  } catch (error) {
    console.error('[syncOfflineData] Unable to restore Supabase session before sync:', error)
    return false
  }
}

export async function clearAuthDataFromSQLite(): Promise<void> {
  try {
    const opened = await getDatabase()
    await inTurn(() => opened.run('DELETE FROM auth_data'))
    console.log('Auth data cleared successfully')
  } catch (error) {
    console.error('Error clearing auth data:', error)
    throw error
  }
}

/** Saves a profile that was changed on this device with the user. Never throws. */
export async function updateLocalProfileDataInAuth(
  userId: string | null | undefined,
  profile: object | null | undefined,
): Promise<void> {
  if (!userId) return
  try {
    const opened = await getDatabase()
    await opened.run('UPDATE auth_data SET profile_data = ?, updated_at = ? WHERE id = ?', [
      JSON.stringify(profile ?? {}),
      new Date().toISOString(),
      userId,
    ])
    console.log('Auth profile_data updated locally for user', userId)
  } catch (error) {
    console.error('Error updating profile_data in auth_data:', error)
  }
}
