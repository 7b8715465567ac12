import { type AuthError, type AuthResponse, isAuthRetryableFetchError } from '@supabase/supabase-js'

import { Colors } from '@/constants/Colors'
import type { SessionKeeper } from '@/services/app/session/keeper'
import { showToast } from '@/services/domain/app-functions'
import {
  AUTH_NEW_PASSWORD_CALLBACK_PATH,
  AUTH_VERIFY_CALLBACK_PATH,
  createAuthRedirectUrl,
  createSessionFromDeepLink,
} from '@/services/domain/auth/redirects'
import { initializeUserDefaultUnits } from '@/services/domain/pos-service/default-units'
import { requestAppleIdentityToken } from '@/services/platform/device/apple-sign-in'
import { requestGoogleIdentityToken } from '@/services/platform/device/google-sign-in'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { messageOf } from '@/utils/errors'

/** Of an answer that is no answer, the client only says "Failed to fetch" or "{}". */
function textOf(error: unknown): string {
  if (isAuthRetryableFetchError(error)) {
    return error.status
      ? 'The server has a problem. Please try again.'
      : 'The server cannot be reached. Check your connection and try again.'
  }
  return messageOf(error, String(error))
}

export function handleError(error: unknown): void {
  const message = textOf(error)
  useAuthStore.getState().setError(message)
  showToast(message, true, Colors.light.error)
}

let running = 0

/** `isLoading` of the auth context is true while any of these runs. */
export async function whileLoading<Result>(work: () => Promise<Result>): Promise<Result> {
  const count = (change: number) => useAuthStore.getState().setLoading((running += change) > 0)
  count(1)
  try {
    return await work()
  } finally {
    count(-1)
  }
}

export interface Operations {
  /** The only operation that passes its failure on. */
  signIn: (email: string, password: string) => Promise<void>
  signUp: (
    email: string,
    password: string,
  ) => Promise<{ data: AuthResponse['data'] | null; error: AuthError | Error | null }>
  /** False when the user stays signed in, after a word about the reason. */
  signOut: () => Promise<boolean>
  sendMagicLink: (email: string) => Promise<void>
  sendNewPasswordLink: (email: string) => Promise<void>
  setNewPassword: (password: string) => Promise<void>
  signInWithGoogle: () => Promise<void>
  signInWithApple: () => Promise<void>
  createSessionFromUrl: (url: string) => Promise<void>
}

/** A new session reaches the screens through the events of the backend client; the operations wait for that. */
export function createAuthOperations(keeper: SessionKeeper, countSignIn: () => void): Operations {
  /** Gives the failure, which the user has seen by then. */
  async function perform(
    progress: string | null,
    request: () => Promise<{ error: AuthError | null } | void>,
  ): Promise<unknown> {
    const toast = progress ? showToast(progress) : null
    try {
      return await whileLoading(async () => {
        const answer = await request()
        if (answer?.error) throw answer.error
        await keeper.settle()
      })
    } catch (error) {
      handleError(error)
      return error
    } finally {
      toast?.hide()
    }
  }

  async function signInWithToken(provider: 'google' | 'apple', token: string) {
    countSignIn()
    return supabase.auth.signInWithIdToken({ provider, token })
  }

  return {
    async signIn(email, password) {
      countSignIn()
      const failure = await perform('Signing in...', () =>
        supabase.auth.signInWithPassword({ email, password }),
      )
      if (failure) throw failure
    },

    signUp: (email, password) =>
      whileLoading(async () => {
        try {
          const emailRedirectTo = createAuthRedirectUrl(AUTH_VERIFY_CALLBACK_PATH)
          const { data, error } = await supabase.auth.signUp({
            email,
            password,
            options: { emailRedirectTo },
          })
          if (error) return { data: null, error }
          if (data.user) await initializeUserDefaultUnits(data.user.id)
          return { data, error: null }
        } catch (error) {
          return { data: null, error: error as Error }
        }
      }),

    async signOut() {
      try {
        await whileLoading(keeper.signOut)
        return true
      } catch (error) {
        handleError(error)
        return false
      }
    },

    async sendMagicLink(email) {
      const emailRedirectTo = createAuthRedirectUrl(AUTH_VERIFY_CALLBACK_PATH)
      await perform('Sending magic link...', () =>
        supabase.auth.signInWithOtp({ email, options: { emailRedirectTo } }),
      )
    },

    async sendNewPasswordLink(email) {
      const redirectTo = createAuthRedirectUrl(AUTH_NEW_PASSWORD_CALLBACK_PATH)
      await perform('Sending reset password link...', () =>
        supabase.auth.resetPasswordForEmail(email, { redirectTo }),
      )
    },

    async setNewPassword(password) {
      await perform('Setting new password...', () => supabase.auth.updateUser({ password }))
    },

    async signInWithGoogle() {
      await perform('Signing in with Google...', async () => {
        const token = await requestGoogleIdentityToken()
        if (token) return signInWithToken('google', token)
      })
    },

    async signInWithApple() {
      await perform('Signing in with Apple...', async () => {
        const token = await requestAppleIdentityToken()
        if (!token) throw new Error('Apple authentication failed')
        return signInWithToken('apple', token)
      })
    },

    async createSessionFromUrl(url) {
      countSignIn()
      await perform(null, () => createSessionFromDeepLink(url))
    },
  }
}
