import type { Session } from '@supabase/supabase-js'

import { OFFLINE_ACCESS_TOKEN, type AuthData } from '@/services/platform/offline-auth'

const A_DAY = 86_400

/** Lets the user who signed in last work before the backend is in reach. No backend accepts its token. */
export function createOfflineSession(cached: AuthData, now = new Date()): Session {
  const { id, email, user_metadata, created_at, last_sign_in_at } = cached
  return {
    access_token: OFFLINE_ACCESS_TOKEN,
    refresh_token: '',
    expires_in: A_DAY,
    expires_at: Math.floor(now.getTime() / 1000) + A_DAY,
    token_type: 'bearer',
    user: {
      id,
      email,
      app_metadata: {},
      user_metadata: typeof user_metadata === 'object' ? user_metadata : {},
      aud: 'authenticated',
      role: 'authenticated',
      created_at,
      updated_at: cached.updated_at || created_at,
      last_sign_in_at,
    },
  }
}
