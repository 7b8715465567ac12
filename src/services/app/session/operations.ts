/*
 * Builds the account operations that forms and deep links call: signing in, up and out, mailed
 * codes and links, and new passwords. Most of them hand their backend request to `perform`, which
 * shows progress, turns an `error` in the answer into a throw, waits for the session keeper to
 * settle and reports a failure. Sign-up, code verification and sign-out take paths of their own,
 * because their callers get the outcome in another form. The auth store holds the error text, the
 * loading flag and the user in recovery; the count of running work and the latest error toast are
 * shared by the whole module.
 */
import { type AuthError, type AuthResponse, isAuthRetryableFetchError } from '@supabase/supabase-js'

import type { SessionKeeper } from '@/services/app/session/keeper'
import { showFailure, showToast } from '@/services/domain/app-functions'
import { changePassword, PASSWORD_CHANGED } from '@/services/domain/auth/accounts'
import {
  AUTH_NEW_PASSWORD_CALLBACK_PATH,
  AUTH_VERIFY_CALLBACK_PATH,
  createAuthRedirectUrl,
  createSessionFromDeepLink,
} from '@/services/domain/auth/redirects'
import { type CodePurpose, verifyMailedCode } from '@/services/domain/auth/mailed-codes'
import { initializeUserDefaultUnits } from '@/services/domain/pos-service/default-units'
import { requestAppleIdentityToken } from '@/services/platform/device/apple-sign-in'
import { requestGoogleIdentityToken } from '@/services/platform/device/google-sign-in'
import type { ToastHandle } from '@/services/platform/device/toast'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { messageOf } from '@/utils/errors'

/** Without a proper answer of the server, the client only says "Failed to fetch" or "{}". */
function textOf(error: unknown): string {
  // A request that got no answer has status 0, which is falsy, so the text blames the connection.
  // A 503 has a status and blames the server.
  if (isAuthRetryableFetchError(error)) {
    return error.status
      ? 'The server has a problem. Please try again.'
      : 'The server cannot be reached. Check your connection and try again.'
  }
  return messageOf(error, String(error))
}

const keepError = (error: unknown) => useAuthStore.getState().setError(textOf(error))

/**
 * Shared by all operations, so a new failure replaces the toast of the one before it.
 */
let errorToast: ToastHandle | undefined

export function handleError(error: unknown): void {
  keepError(error)
  // A link reaches the app in two ways, so its error comes twice.
  errorToast?.hide()
  errorToast = showFailure(textOf(error))
}

/** The sign-in form itself shows these errors, and that the backend is out of reach. */
const ANSWERED = ['Invalid login credentials', 'Email not confirmed']

/**
 * The messages are compared word for word. Anything else goes to `handleError`, which stores the
 * same text and shows a toast as well.
 */
function reportSignInFailure(error: unknown): void {
  if (isAuthRetryableFetchError(error) || ANSWERED.includes(messageOf(error))) keepError(error)
  else handleError(error)
}

/**
 * A count and not a flag, because operations can overlap. Two of them take it through 1, 2, 1, 0,
 * and loading ends only at the 0.
 */
let running = 0

/** `isLoading` of the auth context is true while any of these runs. */
export async function whileLoading<Result>(work: () => Promise<Result>): Promise<Result> {
  const count = (change: number) => useAuthStore.getState().setLoading((running += change) > 0)
  count(1)
  try {
    // The `await` matters: without it `finally` would lower the count as soon as `work` had
    // returned its promise, while it was still running.
    return await work()
  } finally {
    count(-1)
  }
}

export interface Operations {
  /** These two reject when they fail: their forms show the error. */
  signIn: (email: string, password: string) => Promise<void>
  verifyCode: (email: string, code: string, purpose: CodePurpose) => Promise<void>
  signUp: (
    email: string,
    password: string,
  ) => Promise<{ data: AuthResponse['data'] | null; error: AuthError | Error | null }>
  /** False when the user stays signed in. The reason has been shown by then. */
  signOut: () => Promise<boolean>
  sendMagicLink: (email: string) => Promise<void>
  sendNewPasswordLink: (email: string) => Promise<void>
  setNewPassword: (password: string) => Promise<void>
  signInWithGoogle: () => Promise<void>
  signInWithApple: () => Promise<void>
  /** False when the address gave no session. The reason has been shown by then. */
  createSessionFromUrl: (url: string) => Promise<boolean>
}

/** A new session reaches the screens through the events of the backend client; the operations wait for that. */
export function createAuthOperations(keeper: SessionKeeper, countSignIn: () => void): Operations {
  /** Returns the error, if any, which has been reported by then. */
  async function perform(
    progress: string | null,
    request: () => Promise<{ error: AuthError | null } | void>,
    report = handleError,
  ): Promise<unknown> {
    const toast = progress ? showToast(progress) : null
    try {
      return await whileLoading(async () => {
        const answer = await request()
        // The backend client puts a refusal into its answer instead of rejecting. Throwing it here
        // sends both kinds of failure through the same `catch`.
        if (answer?.error) throw answer.error
        // Still inside `whileLoading`, so `isLoading` stays true until the keeper is done, and a
        // rejection here is reported like a failed request.
        await keeper.settle()
      })
    } catch (error) {
      report(error)
      // Callers learn of the failure from this value alone, since `perform` swallows the error.
      // Success gives undefined.
      return error
    } finally {
      toast?.hide()
    }
  }

  async function signInWithToken(provider: 'google' | 'apple', token: string) {
    // Counted once a token is there, so a Google dialog that yields none does not count as a
    // sign-in.
    countSignIn()
    return supabase.auth.signInWithIdToken({ provider, token })
  }

  return {
    async signIn(email, password) {
      countSignIn()
      const request = () => supabase.auth.signInWithPassword({ email, password })
      const failure = await perform('Signing in...', request, reportSignInFailure)
      // Already reported by `perform`; thrown again so that the form's own promise rejects.
      if (failure) throw failure
    },

    async verifyCode(email, code, purpose) {
      const userId = await verifyMailedCode(email, code, purpose)
      await keeper.settle()
      // Read after `settle`, since before it the store may still hold the state from before the
      // code was accepted.
      const { user, error } = useAuthStore.getState()
      // The register itself has refused the account.
      if (user?.id !== userId) throw new Error(error ?? undefined)
      if (purpose === 'recovery') useAuthStore.setState({ recoveringUserId: userId })
    },

    signUp: (email, password) =>
      whileLoading(async () => {
        try {
          // Inside the `try`, so that a failure to build the address is returned as `error` like
          // any other.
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
        // The method is called without its object, so it must not depend on `this`.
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
      const failure = await perform('Setting new password...', () => changePassword(password))
      if (!failure) showToast(PASSWORD_CHANGED, true)
    },

    async signInWithGoogle() {
      await perform('Signing in with Google...', async () => {
        const token = await requestGoogleIdentityToken()
        // No token ends quietly: the request returns nothing, which `perform` takes for success.
        // Apple's counterpart below throws instead and so shows an error.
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
      const failure = await perform(null, async () => {
        const answer = await createSessionFromDeepLink(url)
        // Set before `perform` goes on to `settle`, so the recovery is already marked while the
        // new session is being taken in.
        if (answer.data.user && url.includes(AUTH_NEW_PASSWORD_CALLBACK_PATH))
          useAuthStore.setState({ recoveringUserId: answer.data.user.id })
        return answer
      })
      // A request without an error is not enough: the store must also hold a user once the keeper
      // has settled.
      return !failure && useAuthStore.getState().user !== null
    },
  }
}
